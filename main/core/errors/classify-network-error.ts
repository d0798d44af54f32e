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

/** With these no connection came about. */
const CONNECT_ERROR_CODES = ['ENETUNREACH', 'EHOSTUNREACH', 'ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'UND_ERR_CONNECT_TIMEOUT']

/** The category of a thrown value, or undefined when it is no passing network failure. */
export function classifyTransientNetworkError(error: unknown): TransientNetworkCategory | undefined {
  if (!(error instanceof Error)) return undefined
  const code = codeOf(error)
  const known = code !== undefined && Object.hasOwn(SYSTEM_NET_ERROR_CODES, code) ? SYSTEM_NET_ERROR_CODES[code] : undefined
  return known ?? classifyText(error.name, error.message)
}

/** Whether a request failed on its way or took too long, so that the backend never gave an answer. */
export function isNetworkError(error: unknown): boolean {
  // A broken pipe has no category, since elsewhere it can be that of a program.
  return classifyTransientNetworkError(error) !== undefined || codeOf(error) === 'EPIPE'
}

/** Whether a request failed before anything of it could reach the backend. */
export function isUnsent(error: unknown): boolean {
  return CONNECT_ERROR_CODES.includes(codeOf(error) ?? '')
}

/** The error's own code, or else that of its cause. */
function codeOf(error: unknown): string | undefined {
  const codes = error instanceof Error ? [error, error.cause].map((reason) => Object(reason).code as unknown) : []
  return codes.find((code) => typeof code === 'string')
}
