/*
 * Builds the transcript of a subagent's run out of its stream. applyChunkToTranscript expects the
 * chunks in the order of their arrival and changes the caller's list: the first chunk of a step
 * adds an entry, and later ones find it by its id and update it. Chunks of other types leave the
 * list as it is.
 */
import type { ChatChunk } from './messages.ts'
import { isObject } from './values.ts'

export const SUBAGENT_TRANSCRIPT_PART_TYPE = 'data-subagent-transcript'

/** Tools that run an agent whose steps stand in the message itself, not in a transcript. */
export const INLINE_SUBAGENT_TOOL_NAMES: readonly string[] = ['build_flow', 'edit_flow', 'build_dashboard']

type WrittenEntry = { kind: 'text' | 'reasoning'; id: string; text: string; streaming: boolean }
type ToolEntry = { kind: 'tool'; toolCallId: string; toolName: string; state: 'running' | 'done' | 'error' }

/** One of a subagent's own steps. */
export type SubagentTranscriptEntry = WrittenEntry | ToolEntry

interface SubagentTranscriptPart {
  type: typeof SUBAGENT_TRANSCRIPT_PART_TYPE
  /** The id of the tool call that started the subagent. */
  id: string
  data: { parts: SubagentTranscriptEntry[] }
}

/**
 * Checks the frame only; the entries in the list are taken on trust of their type.
 */
export function isSubagentTranscriptDataPart(part: unknown): part is SubagentTranscriptPart {
  return isObject(part) && part.type === SUBAGENT_TRANSCRIPT_PART_TYPE && isObject(part.data) && Array.isArray(part.data.parts)
}

/** Adds one chunk of a subagent's run to its transcript, in place. */
export function applyChunkToTranscript(parts: SubagentTranscriptEntry[], chunk: ChatChunk): void {
  // Tool chunks get "text" here as well, but their branches do not use it. Text and reasoning with
  // the same id stay apart, because an entry is looked up by kind and id together.
  const kind = chunk.type.startsWith('reasoning-') ? 'reasoning' : 'text'
  const written = (id: string) => parts.find((entry): entry is WrittenEntry => entry.kind === kind && entry.id === id)
  const tool = (id: string) => parts.find((entry): entry is ToolEntry => entry.kind === 'tool' && entry.toolCallId === id)

  if (chunk.type === 'text-start' || chunk.type === 'reasoning-start') {
    parts.push({ kind, id: chunk.id, text: '', streaming: true })
  } else if (chunk.type === 'text-delta' || chunk.type === 'reasoning-delta') {
    const entry = written(chunk.id)
    // A delta without a known start opens the entry itself, so no words are lost: "Hel" and "lo"
    // alone still give one entry "Hello".
    if (entry) entry.text += chunk.delta
    else parts.push({ kind, id: chunk.id, text: chunk.delta, streaming: true })
  } else if (chunk.type === 'text-end' || chunk.type === 'reasoning-end') {
    const entry = written(chunk.id)
    if (entry) entry.streaming = false
  } else if (chunk.type === 'tool-input-start' || chunk.type === 'tool-input-available') {
    // One call can send both chunks; whichever comes first adds the entry, and the other must not
    // add it twice.
    if (!tool(chunk.toolCallId)) parts.push({ kind: 'tool', toolCallId: chunk.toolCallId, toolName: chunk.toolName, state: 'running' })
  } else if (chunk.type === 'tool-output-available' || chunk.type === 'tool-input-error' || chunk.type === 'tool-output-error') {
    // An outcome whose call has no entry is passed over, since the transcript would have no step
    // to mark.
    const entry = tool(chunk.toolCallId)
    if (entry) entry.state = chunk.type === 'tool-output-available' ? 'done' : 'error'
  }
}
