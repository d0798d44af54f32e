/** The backend has refused a request. Only the message reaches the page, which reads status and code back out of it. */
export class ImessageApiError extends Error {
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

export interface Refusal {
  status: number
  operation: string
  code: string | null
}

export class ImessageConnectionApiError extends ImessageApiError {
  override name = 'ImessageConnectionApiError'
  constructor(refusal: Refusal) {
    super('iMessage connection API request failed', refusal)
  }
}

export class DeviceVerificationApiError extends ImessageApiError {
  override name = 'DeviceVerificationApiError'
  constructor(refusal: Refusal) {
    super('iMessage device-verification API request failed', refusal)
  }
}

export class ImessageSyncPolicyApiError extends ImessageApiError {
  override name = 'ImessageSyncPolicyApiError'
  constructor(refusal: Refusal) {
    super('iMessage sync policy API request failed', refusal)
  }
}

export class HistoryImportApiError extends ImessageApiError {
  override name = 'HistoryImportApiError'
  constructor(refusal: Refusal) {
    super('iMessage history-import API request failed', refusal)
  }
}

export class LiveIngestApiError extends ImessageApiError {
  override name = 'LiveIngestApiError'
  constructor(refusal: Refusal) {
    super('iMessage live-ingest API request failed', refusal)
  }
}

export class ContactMessagesApiError extends ImessageApiError {
  override name = 'ContactMessagesApiError'
  constructor(refusal: Refusal) {
    super('iMessage contact-messages API request failed', refusal)
  }
}

export function isRefusedWith(error: unknown, status: number): boolean {
  return error instanceof ImessageApiError && error.status === status
}

/** Whether asking again may help: the backend was not reached, is in trouble, or asks for patience. */
export function isTransientFailure(error: unknown): boolean {
  return !(error instanceof ImessageApiError) || error.status >= 500 || error.status === 429
}
