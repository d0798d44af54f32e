import { classifyText, type TransientNetworkCategory } from '#shared/errors/transient-network-error.ts'

/** Error codes of the operating system and of the HTTP client. */
const SYSTEM_NET_ERROR_CODES: Record<string, TransientNetworkCategory> = {
  ENOTFOUND: 'dns',
  EAI_AGAIN: 'dns',
  ECONNRESET: 'connection',
  ECONNREFUSED: 'connection',
  EHOSTUNREACH: 'connection',
  UND_ERR_SOCKET: 'connection',
  ENETUNREACH: 'offline',
  ENETDOWN: 'offline',
  ETIMEDOUT: 'timeout',
  UND_ERR_CONNECT_TIMEOUT: 'timeout',
  UND_ERR_HEADERS_TIMEOUT: 'timeout'
}

/** The category of a thrown value, or undefined when it is no passing network failure. */
export function classifyTransientNetworkError(error: unknown): TransientNetworkCategory | undefined {
  if (!(error instanceof Error)) return undefined
  const code = codeOf(error) ?? codeOf(error.cause)
  const known = code !== undefined && Object.hasOwn(SYSTEM_NET_ERROR_CODES, code) ? SYSTEM_NET_ERROR_CODES[code] : undefined
  return known ?? classifyText(error.name, error.message)
}

function codeOf(error: unknown): string | undefined {
  const code = error instanceof Object && 'code' in error ? error.code : undefined
  return typeof code === 'string' ? code : undefined
}
