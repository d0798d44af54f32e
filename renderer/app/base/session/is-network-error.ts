/** Whether a request failed because the backend could not be reached. Pages tell the user that differently from a refusal. */
export function isNetworkError(error: unknown): boolean {
  return error instanceof TypeError && error.message === 'Failed to fetch'
}
