import { MESSAGE_PREFIX } from '#shared/texts/sync-policy.ts'
import { isNetworkError } from '../../core/errors/classify-network-error.ts'
import { ImessageRequestTimeoutError } from './fetch-with-timeout.ts'

/** The backend has refused a request. Only the message reaches the page, which reads status and code back out of it. */
class ImessageApiError extends Error {
  readonly status: number
  readonly operation: string
  readonly code: string | null

  constructor(prefix: string, { status, operation, code }: Refusal) {
    super(`${prefix}: ${operation} (${status}${code ? `, ${code}` : ''})`)
    this.status = status
    this.operation = operation
    this.code = code
  }
}

export type RefusalError = new (refusal: Refusal) => ImessageApiError

interface Refusal {
  status: number
  operation: string
  code: string | null
}

export const ImessageConnectionApiError = errorOfArea('ImessageConnectionApiError', 'iMessage connection API request failed')
export const DeviceVerificationApiError = errorOfArea('DeviceVerificationApiError', 'iMessage device-verification API request failed')
export const ImessageSyncPolicyApiError = errorOfArea('ImessageSyncPolicyApiError', MESSAGE_PREFIX)
export const HistoryImportApiError = errorOfArea('HistoryImportApiError', 'iMessage history-import API request failed')
export const LiveIngestApiError = errorOfArea('LiveIngestApiError', 'iMessage live-ingest API request failed')
export const ContactMessagesApiError = errorOfArea('ContactMessagesApiError', 'iMessage contact-messages API request failed')

export function isRefusedWith(error: unknown, status: number): boolean {
  return error instanceof ImessageApiError && error.status === status
}

/** Whether asking again may help: the backend was not reached, is in trouble, or asks for patience. */
export function isTransientFailure(error: unknown): boolean {
  return !(error instanceof ImessageApiError) || error.status >= 500 || error.status === 429
}

/** Whether the request itself was wrong. A rejected token, a time-out, a conflict and a plea for patience say nothing about it. */
export function isDefinitiveRefusal(error: unknown): boolean {
  return error instanceof ImessageApiError && error.status >= 400 && error.status < 500 && ![401, 408, 409, 429].includes(error.status)
}

/** Whether what a request was for can go on once the backend is back, or has heard of this Mac's new lease. */
export function isCutOff(error: unknown): boolean {
  if (error instanceof ImessageApiError) return !isDefinitiveRefusal(error)
  return error instanceof ImessageRequestTimeoutError || isNetworkError(error)
}

function errorOfArea(name: string, messagePrefix: string): RefusalError {
  return class extends ImessageApiError {
    override name = name
    constructor(refusal: Refusal) {
      super(messagePrefix, refusal)
    }
  }
}
