import type { TranscriptDisplayEntry } from './merge-transcript-entries.ts'

/** No recording lasts three years, so a greater value is a date. */
const WALL_CLOCK_FROM_MS = 1e11

/** The time beside a line: the time of day, or the minutes and seconds since the start. */
export function formatTranscriptTimestamp(timestampMs: number): string | null {
  if (!Number.isFinite(timestampMs) || timestampMs < 0) return null
  if (timestampMs >= WALL_CLOCK_FROM_MS) return new Date(timestampMs).toLocaleTimeString([], { hour: 'numeric', minute: '2-digit' })
  const seconds = Math.floor(timestampMs / 1000)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}

/** A line as plain text: "[1:05] Ann: Hello." */
export function formatTranscriptEntryForCopy({ at, speaker, text }: TranscriptDisplayEntry): string {
  const time = formatTranscriptTimestamp(at)
  return `${time ? `[${time}] ` : ''}${speaker ? `${speaker}: ` : ''}${text}`
}
