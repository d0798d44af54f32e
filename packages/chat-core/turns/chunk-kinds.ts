import { ChatDataPartType, CITATION_TYPE, COMPACTION_PART_TYPE, isObject, type ChatChunk } from '../model/index.ts'

const VISIBLE_DATA_PART_KIND = new Map<string, string>([
  [COMPACTION_PART_TYPE, 'compaction'],
  [ChatDataPartType.CompactionStatus, 'compaction'],
  [CITATION_TYPE, 'citation'],
  [ChatDataPartType.SourceCitation, 'citation'],
  [ChatDataPartType.SubagentStarted, 'subagent'],
  [ChatDataPartType.SubagentProgress, 'subagent'],
  [ChatDataPartType.SubagentEnded, 'subagent']
])

/** The engine fails without a word on anything else. */
export function isChunk(value: unknown): value is ChatChunk {
  return isObject(value) && typeof value.type === 'string'
}

const tokenKind = ({ type }: ChatChunk) => type.match(/^(text|reasoning|tool)-/)?.[1]

/** Whether the user sees the answer begin with this chunk. */
export function isVisibleTokenChunk(chunk: unknown): boolean {
  return isChunk(chunk) && (tokenKind(chunk) !== undefined || chunk.type === ChatDataPartType.InstantAck)
}

/** What kind of progress a chunk shows, if any. */
export function progressChunkKind(chunk: unknown): string | null {
  return isChunk(chunk) ? (tokenKind(chunk) ?? VISIBLE_DATA_PART_KIND.get(chunk.type) ?? null) : null
}
