import { wordErrors } from '../../backend/gateway/test-support/word-errors.ts'

/**
 * Whether a text is what somebody said. The speech recogniser of the development backend mistakes a word now and then, so one word
 * in four may be wrong or missing, or be too many.
 */
export function reads(text: string, spoken: string): boolean {
  const { errors, words } = wordErrors(text, spoken)
  return errors <= words / 4
}
