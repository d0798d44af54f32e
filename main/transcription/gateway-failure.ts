import { isProtocolErrorCode, isRetryable } from '#packages/transcription-protocol/index.ts'

/** Failures that the app sees by itself, after which a new stream may do better. */
const RETRYABLE_CODES = ['connect_timeout', 'connect_failed', 'socket_closed', 'session_expired', 'backpressure_stalled']

/** Why a stream is of no more use. */
export class GatewayFailure extends Error {
  readonly code: string
  /** Whether it makes sense to open another stream. */
  readonly retryable: boolean

  constructor(code: string, message: string, retryable = isProtocolErrorCode(code) ? isRetryable(code) : RETRYABLE_CODES.includes(code)) {
    super(message)
    this.name = 'GatewayFailure'
    this.code = code
    this.retryable = retryable
  }
}
