import {
  applyChunkToTranscript,
  BACKGROUND_TOOL_METADATA,
  CITATION_TYPE,
  getHitlDataPartToolCallIds,
  getHitlRequests,
  getToolName,
  INLINE_SUBAGENT_TOOL_NAMES,
  isChatCitation,
  isResolvedRequest,
  isSubagentTranscriptDataPart,
  isToolUIPart,
  SUBAGENT_TRANSCRIPT_PART_TYPE,
  type ChatChunk,
  type ChatMessagePart,
  type ChatToolPart,
  type SubagentTranscriptEntry,
  type UIMessage
} from '../model/index.ts'
import { readableErrorText } from './error-chunks.ts'

/** Makes of a room's chunks those that the engine needs in order to build the reply. */
export class ReplyChunks {
  #continued: UIMessage | undefined
  readonly #transcripts = new Map<string, SubagentTranscriptEntry[]>()
  readonly #inlineCallIds = new Set<string>()

  /** `continued` is the reply that the stream carries on, if it does. */
  constructor(continued?: UIMessage) {
    this.#continued = continued
  }

  adapt(chunk: ChatChunk): ChatChunk[] {
    const continued = this.#continued
    this.#continued = undefined
    const isAnotherReply = chunk.type === 'start' && chunk.messageId !== undefined && chunk.messageId !== continued?.id
    // The engine begins every resumed stream with an empty message, in which the output of an approved call would find no call.
    const opening = continued && !isAnotherReply && chunk.type !== 'error' ? this.#rebuild(continued) : []
    return [...opening, chunk].map((each) => this.#forEngine(each))
  }

  #rebuild({ id, parts }: UIMessage): ChatChunk[] {
    for (const part of parts) if (isSubagentTranscriptDataPart(part)) this.#transcripts.set(part.id, structuredClone(part.data.parts))
    return [{ type: 'start', messageId: id }, ...parts.flatMap((part, index) => chunksOfPart(part, `earlier-${index}`))]
  }

  #forEngine(chunk: ChatChunk): ChatChunk {
    if (chunk.type === 'error') return { ...chunk, errorText: readableErrorText(chunk.errorText) }
    const parentId = chunk.parentToolCallId
    // What a subagent asks of the user stands in the message itself.
    if (parentId && !this.#inlineCallIds.has(parentId) && !getHitlDataPartToolCallIds(chunk)) return this.#intoTranscript(parentId, chunk)
    if (chunk.type !== 'tool-input-start' && chunk.type !== 'tool-input-available') return chunk
    if (INLINE_SUBAGENT_TOOL_NAMES.includes(chunk.toolName)) this.#inlineCallIds.add(chunk.toolCallId)
    return chunk.runningInBackground === true ? { ...chunk, toolMetadata: { ...chunk.toolMetadata, ...BACKGROUND_TOOL_METADATA } } : chunk
  }

  #intoTranscript(id: string, chunk: ChatChunk): ChatChunk {
    const entries = this.#transcripts.get(id) ?? []
    this.#transcripts.set(id, entries)
    applyChunkToTranscript(entries, chunk)
    return { type: SUBAGENT_TRANSCRIPT_PART_TYPE, id, data: { parts: entries.map((entry) => ({ ...entry })) } }
  }
}

/**
 * What earlier streams made of a stored reply that is running again; the room sends only the rest. A stream ends when it asks the user,
 * so that is everything up to the last request that has been answered.
 */
export function earlierHalfOf(reply: UIMessage | undefined): UIMessage | undefined {
  const end = reply?.parts.findLastIndex((part) => getHitlRequests(part).some(isResolvedRequest)) ?? -1
  if (!reply || end < 0) return undefined
  const parts = reply.parts.slice(0, end + 1)
  const textLength = Array.from(parts.map((part) => (part.type === 'text' ? part.text : '')).join('')).length
  // A stored message has its citations at the end.
  const citations = reply.parts
    .slice(end + 1)
    .filter((part) => part.type === CITATION_TYPE && isChatCitation(part.data) && part.data.citing_span.end_index <= textLength)
  return { ...reply, parts: [...parts, ...citations] }
}

/** The chunks from which the engine builds this part again. */
function chunksOfPart(part: ChatMessagePart, id: string): ChatChunk[] {
  if (isToolUIPart(part)) return chunksOfToolPart(part)
  if (part.type === 'step-start') return [{ type: 'start-step' }]
  if (part.type !== 'text' && part.type !== 'reasoning') return [{ ...part }]
  return [
    { type: `${part.type}-start`, id },
    { type: `${part.type}-delta`, id, delta: part.text },
    { type: `${part.type}-end`, id }
  ]
}

function chunksOfToolPart(part: ChatToolPart): ChatChunk[] {
  const { toolCallId, input, toolMetadata } = part
  const dynamic = part.type === 'dynamic-tool'
  const call: ChatChunk = { type: 'tool-input-available', toolCallId, toolName: getToolName(part), input, toolMetadata, dynamic }
  if (part.state === 'output-available') return [call, { type: 'tool-output-available', toolCallId, output: part.output }]
  if (part.state === 'output-error') return [call, { type: 'tool-output-error', toolCallId, errorText: part.errorText }]
  return part.state === 'output-denied' ? [call, { type: 'tool-output-denied', toolCallId }] : [call]
}
