/*
 * Turns stored rows into the engine's messages and gathers further facts about them in maps by
 * message id. transformMessages first looks for the last reply with something to show, then
 * toMessage builds each row, telling contentParts whether it is that reply. The maps are read from
 * all rows, so they can hold the id of a reply that was dropped for having no parts.
 */
import { isChatCitation } from './citations.ts'
import { contentParts } from './content-parts.ts'
import { ChatDataPartType, CITATION_TYPE, type ChatMessagePart, type UIMessage } from './messages.ts'
import {
  getBackendSourceCitations,
  hasRenderableBackendContent,
  isApplicationBindings,
  type BackendChatMessage
} from './stored-messages.ts'
import { isNonNullable, isObject, listOf, optionalString } from './values.ts'

export type FeedbackByMessageId = Record<string, 'positive' | 'negative'>

interface Attachment {
  s3Key: string
  filename: string
  mediaType: string
}

/** A stored history as messages, with what is known of each by its id. */
export interface TransformedMessages {
  messages: UIMessage[]
  bindingsMap: Record<string, object>
  feedbackByMessageId: FeedbackByMessageId
  attachmentsByMessageId: Record<string, Attachment[]>
  tokenUsageByMessageId: Record<string, { inputTokens: number; outputTokens: number }>
  followupPromptsByMessageId: Record<string, string[]>
}

/** Turns the rows of a stored history into the engine's messages. */
export function transformMessages(storedRows: readonly BackendChatMessage[] | null | undefined): TransformedMessages {
  const rows = storedRows ?? []
  // Found before the messages are built, because whether a request can still wait depends on it.
  // An empty reply further down does not take its place.
  const latestReply = rows.findLast((row) => row.role === 'assistant' && hasRenderableBackendContent(row))
  // A reader returns false, or another falsy value, to leave a row out. The filter runs before the
  // object is made, so of two rows with one id the later value wins, but a later row without a
  // value does not erase the earlier one.
  const byId = <Value>(read: (row: BackendChatMessage) => Value | false) =>
    Object.fromEntries(rows.map((row) => [String(row.id), read(row)] as const).filter(([, value]) => value)) as Record<string, Value>

  // Only replies are dropped for lack of parts; a user's message stays even when empty. A list of
  // prompts without any text still gives an entry, an empty list.
  return {
    messages: rows.map((row) => toMessage(row, row === latestReply)).filter(({ role, parts }) => role !== 'assistant' || parts.length > 0),
    bindingsMap: byId(({ application_bindings: bindings }) => isApplicationBindings(bindings) && bindings),
    feedbackByMessageId: byId(({ feedback }) => feedback as FeedbackByMessageId[string]),
    attachmentsByMessageId: byId((row) => listOf(row.attachments).length > 0 && attachmentsOf(row)),
    tokenUsageByMessageId: byId(
      ({ total_input_tokens: input, total_output_tokens: output }) =>
        isNonNullable(input ?? output) && { inputTokens: Number(input ?? 0), outputTokens: Number(output ?? 0) }
    ),
    followupPromptsByMessageId: byId(
      ({ followup_prompts: prompts }) => listOf(prompts).length > 0 && listOf(prompts).filter((prompt) => typeof prompt === 'string')
    )
  }
}

function toMessage(row: BackendChatMessage, isLatestReply: boolean): UIMessage {
  // Attachments of other roles do not become file parts; they appear only in the map.
  const files = row.role === 'user' ? attachmentsOf(row) : []
  const citations = listOf(row.citations).filter(isChatCitation)
  // The citations must come last: the check for a decision at the end of a reply skips them to
  // find the last real part. A missing or empty created_at gives the present time.
  return {
    id: String(row.id),
    role: row.role as UIMessage['role'],
    createdAt: new Date(optionalString(row.created_at) || Date.now()),
    parts: [
      ...contentParts(listOf(row.content), { isLatestReply }),
      ...files.map(({ mediaType, filename }): ChatMessagePart => ({ type: 'file', mediaType, filename, url: '' })),
      ...citations.map((data): ChatMessagePart => ({ type: CITATION_TYPE, data })),
      ...getBackendSourceCitations(row).map((data): ChatMessagePart => ({ type: ChatDataPartType.SourceCitation, id: data.ref, data }))
    ]
  }
}

/**
 * Entries that are no objects are dropped. The fields of the others are taken over unchecked, so
 * one that is absent is undefined.
 */
function attachmentsOf(row: BackendChatMessage): Attachment[] {
  return listOf(row.attachments)
    .filter(isObject)
    .map((file) => ({ s3Key: file.s3_key, filename: file.original_filename, mediaType: file.mime_type }) as Attachment)
}
