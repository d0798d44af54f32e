import { capitalised } from '../language/sentences.ts'
import type { Word } from './parse-words.ts'

/** March and May are left out, since they are mostly something else. */
const ALWAYS_CAPITAL = new RegExp(
  `^(i|monday|tuesday|wednesday|thursday|friday|saturday|sunday
  |january|february|april|june|july|august|september|october|november|december)(?='|$)`.replaceAll(/\s/g, '')
)

/** Writes spoken words as a person would. Only what is complete gets its full stop. */
export function writeSentence(words: Word[], { isComplete }: { isComplete: boolean }): string {
  const written = words.map(({ text }, index) => (index === 0 || ALWAYS_CAPITAL.test(text) ? capitalised(text) : text))
  return written.join(' ') + (isComplete ? '.' : '')
}
