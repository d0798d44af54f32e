const NETWORK_ERROR_CODES = new Set([
  'ENETUNREACH',
  'ETIMEDOUT',
  'ECONNREFUSED',
  'ENOTFOUND',
  'ECONNRESET',
  'EPIPE',
  'EAI_AGAIN',
  'EHOSTUNREACH',
  // The connection ended before the whole reply was there.
  'UND_ERR_SOCKET'
])

/** Whether a request failed on its way or took too long, so that the backend never gave an answer. */
export function isNetworkError(error: unknown): boolean {
  if (error instanceof TypeError && error.message.includes('fetch failed')) return true
  if (error instanceof Error && error.name === 'TimeoutError') return true
  return hasNetworkCode(error) || (error instanceof Error && hasNetworkCode(error.cause))
}

function hasNetworkCode(value: unknown): boolean {
  return typeof value === 'object' && value !== null && 'code' in value && NETWORK_ERROR_CODES.has(value.code as string)
}
