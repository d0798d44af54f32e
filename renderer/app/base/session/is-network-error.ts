import { TimeoutError } from '../time/with-timeout.ts'

/** Whether a request failed because the backend could not be reached. Pages tell the user that differently from a refusal. */
export function isNetworkError(error: unknown): boolean {
  return error instanceof TypeError && error.message === 'Failed to fetch'
}

/** Whether the backend said nothing: it could not be reached, or took too long. */
export function isUnanswered(error: unknown): boolean {
  return isNetworkError(error) || error instanceof TimeoutError
}

/** Whether the request certainly never reached the backend, so that sending it again cannot do anything twice. */
export function isUnsent(error: unknown): boolean {
  return isNetworkError(error) && (error as { cause?: { isUnsent?: boolean } }).cause?.isUnsent === true
}
