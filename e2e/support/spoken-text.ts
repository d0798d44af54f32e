import { wordErrors } from '../../backend/gateway/test-support/word-errors.ts'

/**
 * Whether a text is what somebody said. The speech recogniser of the development backend mistakes a word now and then, so one word
 * in four may be wrong or missing, or be too many.
 */
export function reads(text: string, spoken: string): boolean {
  const { errors, words } = wordErrors(text, spoken)
  return errors <= words / 4
}

/**
 * How far a sentence is dated outside the time in which it was played, in milliseconds. A busy machine takes longer to play it, and so
 * cannot fail a test by that. The devices may shift the sound by some tenths of a second.
 */
export function misdatedMs(played: { from: number; to: number }, startMs: number, durationMs = 0): number {
  return Math.max(0, played.from - startMs, startMs + durationMs - played.to)
}
