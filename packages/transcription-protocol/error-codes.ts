/** Every failure that the gateway names, and whether a new stream may do better. */
const ERROR_SEMANTICS = {
  unsupported_protocol: { retryable: false },
  invalid_start: { retryable: false },
  invalid_command: { retryable: false },
  audio_before_ready: { retryable: false },
  audio_frame_too_large: { retryable: false },
  provider_connect_failed: { retryable: true },
  provider_auth_failed: { retryable: false },
  provider_configuration_rejected: { retryable: false },
  provider_quota_exhausted: { retryable: false },
  provider_input_rejected: { retryable: false },
  provider_throttled: { retryable: true },
  provider_capacity_unavailable: { retryable: true },
  provider_session_expired: { retryable: true },
  provider_reconnect_timeout: { retryable: true },
  upstream_backpressure_overflow: { retryable: true },
  finalize_timeout: { retryable: true },
  internal_error: { retryable: true }
}

export type ProtocolErrorCode = keyof typeof ERROR_SEMANTICS

export const PROTOCOL_ERROR_CODES = Object.keys(ERROR_SEMANTICS) as ProtocolErrorCode[]

export function isProtocolErrorCode(value: unknown): value is ProtocolErrorCode {
  return typeof value === 'string' && Object.hasOwn(ERROR_SEMANTICS, value)
}

/** Whether a failure with this code is worth another try; never for a code that the protocol does not know. */
export function isRetryable(code: unknown): boolean {
  return isProtocolErrorCode(code) && ERROR_SEMANTICS[code].retryable
}
