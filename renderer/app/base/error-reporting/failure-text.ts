import { translate } from '#packages/i18n/index.ts'
import { isUnanswered } from '../session/is-network-error.ts'

/** What an error says to the user, or the fallback when it says nothing or is no error. */
export function failureText(error: unknown, fallback: string): string {
  if (isUnanswered(error)) return translate('shared:noAnswer', 'Kiroa did not answer. Please try again.')
  return (error instanceof Error && error.message) || fallback
}
