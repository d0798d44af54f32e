import { translate } from '#packages/i18n/index.ts'
import { isNetworkError } from '../session/is-network-error.ts'
import { TimeoutError } from '../time/with-timeout.ts'

/** What an error says to the user, or the fallback when it says nothing or is no error. */
export function failureText(error: unknown, fallback: string): string {
  if (isNetworkError(error) || error instanceof TimeoutError) return translate('shared:noAnswer', 'Kiroa did not answer. Please try again.')
  return (error instanceof Error && error.message) || fallback
}
