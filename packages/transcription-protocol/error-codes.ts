/** Every failure that the gateway names, and whether a new stream may do better. */
const RETRYABLE = {
  unsupported_protocol: false,
  invalid_start: false,
  invalid_command: false,
  audio_before_ready: false,
  audio_frame_too_large: false,
  provider_connect_failed: true,
  provider_auth_failed: false,
  provider_configuration_rejected: false,
  provider_quota_exhausted: false,
  provider_input_rejected: false,
  provider_throttled: true,
  provider_capacity_unavailable: true,
  provider_session_expired: true,
  provider_reconnect_timeout: true,
  upstream_backpressure_overflow: true,
  finalize_timeout: true,
  internal_error: true
}

export type ProtocolErrorCode = keyof typeof RETRYABLE

export const PROTOCOL_ERROR_CODES = Object.keys(RETRYABLE) as ProtocolErrorCode[]

export function isProtocolErrorCode(value: unknown): value is ProtocolErrorCode {
  return typeof value === 'string' && Object.hasOwn(RETRYABLE, value)
}

/** Whether a failure with this code is worth another try; never for a code that the protocol does not know. */
export function isRetryable(code: unknown): boolean {
  return isProtocolErrorCode(code) && RETRYABLE[code]
}
