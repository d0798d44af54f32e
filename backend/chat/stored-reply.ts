/*
 * Translates the chunks of a reply into content items and citations on one message row. Chunks
 * must come in stream order: a delta finds its item through the start before it, and a tool result
 * finds the call that was pushed earlier. Chunks with no counterpart in the row, such as text-end,
 * change nothing.
 */
import {
  ChatDataPartType,
  CITATION_TYPE,
  COMPACTION_PART_TYPE,
  getHitlRequests,
  isObject,
  isToolCallContent,
  optionalString,
  type BackendContentItem,
  type ChatChunk,
  type ToolCallContent
} from '#packages/chat-core/model/index.ts'
import type { ChatMessageRecord } from './chat-records.ts'

/** Writes the chunks of a reply into its row as they go by, so that the history always holds what has been said so far. */
export class StoredReply {
  /**
   * Changed in place; whoever passes the row in sees each addition without a further call.
   */
  readonly #row: ChatMessageRecord
  /** How each text or reasoning that has begun is made longer. */
  readonly #appenders = new Map<string, (delta: string) => void>()

  constructor(row: ChatMessageRecord) {
    this.#row = row
  }

  add(chunk: ChatChunk): void {
    // 'text-start' and 'text-delta' both shorten to 'text', so they meet at one key, while a
    // reasoning or a nested reply with the same id gets another.
    const key = (id: string) => `${chunk.parentToolCallId} ${chunk.type.split('-')[0]} ${id}`
    const push = <Item extends BackendContentItem>(item: Item) => {
      // Items of the main reply get no `parent_id` at all, since assigning undefined adds nothing.
      // The same object is pushed and returned, so the appenders lengthen the text inside the row.
      this.#row.content.push(Object.assign(item, chunk.parentToolCallId && { parent_id: chunk.parentToolCallId }))
      return item
    }

    if (chunk.type === 'text-start') {
      const item = push({ type: 'TEXT', text: '' as string })
      this.#appenders.set(key(chunk.id), (delta) => (item.text += delta))
    } else if (chunk.type === 'reasoning-start') {
      const item = push({ type: 'REASONING', content: '' as string })
      this.#appenders.set(key(chunk.id), (delta) => (item.content += delta))
    } else if (chunk.type === 'text-delta' || chunk.type === 'reasoning-delta') {
      // A delta whose start was never seen is dropped.
      this.#appenders.get(key(chunk.id))?.(chunk.delta)
    } else if (chunk.type === 'tool-input-available') {
      const { toolCallId, toolName, input, runningInBackground } = chunk
      // `args` must be an object, so any other input is stored as an empty one.
      const args = isObject(input) ? input : {}
      push({ type: 'TOOL_CALL', tool_id: toolCallId, tool_name: toolName, args, result: null, running_in_background: runningInBackground })
    } else if (chunk.type === 'tool-output-available' || chunk.type === 'tool-output-error') {
      const call = this.#call(chunk.toolCallId)
      // Fills in the result that was null when the call was pushed; a later output for the same
      // call replaces it.
      if (call) call.result = chunk.type === 'tool-output-error' ? { error: chunk.errorText } : chunk.output
    } else if ('data' in chunk) {
      this.#addData(chunk, push)
    }
  }

  #call(id: string): ToolCallContent | undefined {
    return this.#row.content.find((item): item is ToolCallContent => isToolCallContent(item) && item.tool_id === id)
  }

  #addData(chunk: { type: string; data: unknown }, push: (item: BackendContentItem) => void): void {
    if (chunk.type === CITATION_TYPE) this.#row.citations.push(chunk.data)
    if (chunk.type === ChatDataPartType.SourceCitation) this.#row.source_citations.push(chunk.data)
    if (chunk.type === COMPACTION_PART_TYPE) push({ type: 'COMPACTION' })
    // One chunk can carry several requests, and each becomes an item of its own, undecided while
    // `approved` is null.
    for (const request of getHitlRequests(chunk)) {
      push({
        type: 'DEFERRED_TOOL',
        deferred_kind: request.deferredKind ?? 'approval',
        tool_id: request.toolCallId,
        tool_name: request.toolName,
        args: request.input,
        approved: null,
        output: null,
        standard_fields: request.standardFields,
        custom_objects: request.customObjects,
        field_render_hints: request.fieldRenderHints,
        alerts: request.alerts,
        agent_name: isObject(chunk.data) ? optionalString(chunk.data.agentName) : null
      })
    }
  }
}
