import type { BackendContentItem, ChatChunk, DeferredToolAnswer, PageContext } from '#packages/chat-core/model/index.ts'
import type { ListParts } from '../lists/list-parts.ts'
import type { UserRecord } from '../storage/object-records.ts'

/** A tool call that waited, with what the user said to it. */
export interface AnsweredToolCall {
  toolCallId: string
  toolName: string
  input: Record<string, unknown>
  answer: DeferredToolAnswer
}

/** What a room tells the assistant when it asks for a reply, or for the rest of one. */
export interface AssistantTurn {
  parts: ListParts
  user: UserRecord
  /** A full chat, or a meeting's quick questions, which can neither ask back nor show files. */
  kind: 'chat' | 'meeting_qa'
  /** The meeting of the quick questions, or the one whose page a chat's question was asked on. */
  meetingId: string | null
  page: PageContext | null
  /** The user's latest message. */
  question: string
  /** Not empty when the reply goes on after the user has decided or answered. Each call comes here once, whatever the network repeats. */
  answered: AnsweredToolCall[]
  /** The conversation so far, the question and any earlier half of this reply included. */
  history: { role: 'user' | 'assistant'; content: BackendContentItem[] }[]
  /** The code points of text that the reply holds already; the spans of new citations count on from there. */
  textOffset: number
  /** Puts a file into the chat's output folder, under a path such as "/reports/deals.csv". */
  writeFile(path: string, content: string): void
}

/**
 * Makes the chunks of a reply. The room sends "start" and "finish" itself, sets the pace, stores the reply, and stops reading at the
 * user's stop. To wait for the user, yield "tool-input-available", then a "data-tool-approvals-request" or "data-deferred-tool-request"
 * for that call, and end. A subagent's chunks name its tool call as `parentToolCallId`. What is thrown becomes an error frame.
 */
export type Assistant = (turn: AssistantTurn) => Iterable<ChatChunk> | AsyncIterable<ChatChunk>
