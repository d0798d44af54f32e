import { compareWindowProgress, sameLaneScope, type RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import type { LiveTranscriptEntry } from '../windows/live-transcript.ts'

type Entries = readonly LiveTranscriptEntry[]

/**
 * The lines of a live transcript after one more piece of speech; the same list when it changes nothing. Each track has at most
 * one pending line, which its partials rewrite in place. Its final removes it and goes to the end.
 */
export function reduceLiveEntries(entries: Entries, { segment, isPartial, window = null }: RealtimeTranscriptEvent): Entries {
  const entry = { speaker: segment.speaker, text: segment.text, timestampMs: segment.startTime, isFinal: !isPartial, window }
  if (!window) return entries.at(-1)?.isFinal === false ? entries.with(-1, entry) : [...entries, entry]

  /** Positive when a line is further along on this track. For lines of other tracks no comparison with it holds. */
  const lead = (line: LiveTranscriptEntry) =>
    line.window && sameLaneScope(line.window, window) ? compareWindowProgress(line.window, window) : NaN

  if (entry.isFinal) {
    if (entries.some((line) => line.isFinal && lead(line) === 0)) return entries
    return [...entries.filter((line) => line.isFinal || !(lead(line) <= 0)), entry]
  }
  if (entries.some((line) => (line.isFinal ? lead(line) >= 0 : lead(line) > 0))) return entries
  const pending = entries.findIndex((line) => !line.isFinal && lead(line) <= 0)
  return pending < 0 ? [...entries, entry] : entries.with(pending, entry)
}
