/** No connection came about. */
const CONNECT_ERROR_CODES = ['ENETUNREACH', 'EHOSTUNREACH', 'ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'UND_ERR_CONNECT_TIMEOUT']

const NETWORK_ERROR_CODES = [
  ...CONNECT_ERROR_CODES,
  'ETIMEDOUT',
  'ECONNRESET',
  'EPIPE',
  // The connection ended before the whole reply was there.
  'UND_ERR_SOCKET'
]

/** Whether a request failed on its way or took too long, so that the backend never gave an answer. */
export function isNetworkError(error: unknown): boolean {
  if (error instanceof TypeError && error.message.includes('fetch failed')) return true
  if (error instanceof Error && error.name === 'TimeoutError') return true
  return hasCode(error, NETWORK_ERROR_CODES)
}

/** Whether a request failed before anything of it could reach the backend. */
export function isUnsent(error: unknown): boolean {
  return hasCode(error, CONNECT_ERROR_CODES)
}

function hasCode(error: unknown, codes: readonly string[]): boolean {
  const reasons = error instanceof Error ? [error, error.cause] : [error]
  return reasons.some((reason) => reason instanceof Object && 'code' in reason && codes.includes(reason.code as string))
}
