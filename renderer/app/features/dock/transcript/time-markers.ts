import type { TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'

const TIME_MARKER_INTERVAL_MS = 120_000

/** The lines that have their time above them: a change of speaker every few minutes. Live lines count another time, so they rule markers out. */
export function timeMarkerIndexes(entries: TranscriptDisplayEntry[]): Set<number> {
  const indexes = new Set<number>()
  if (entries.findLast(({ source }) => source === 'live')) return indexes
  let markedAt = 0
  for (const [index, { at, speaker }] of entries.entries()) {
    const previous = entries[index - 1]
    if (!previous || at < previous.at) {
      markedAt = at
    } else if (speaker !== previous.speaker && at - markedAt >= TIME_MARKER_INTERVAL_MS) {
      indexes.add(index)
      markedAt = at
    }
  }
  return indexes
}
