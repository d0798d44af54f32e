import { isProtocolErrorCode, isRetryable } from '#packages/transcription-protocol/index.ts'

/** Failures that the app sees by itself, after which a new stream may do better. */
const RETRYABLE_CODES = ['connect_timeout', 'connect_failed', 'socket_closed', 'session_expired', 'backpressure_stalled']

/** The sound itself is to blame, and would be again. */
const SOUND_CODES = ['provider_input_rejected', 'audio_frame_too_large']

/** The gateway may take sound with another number of channels. */
const MODE_CODES = ['invalid_start', 'provider_configuration_rejected', 'provider_input_rejected']

/** Why a stream is of no more use. */
export class GatewayFailure extends Error {
  readonly code: string
  /** Whether it makes sense to open another stream. */
  readonly retryable: boolean

  constructor(code: string, message: string, retryable: boolean) {
    super(message)
    this.name = 'GatewayFailure'
    this.code = code
    this.retryable = retryable
  }
}

/** Whether no other stream would do better. */
export function isHopeless(error: unknown): boolean {
  return error instanceof GatewayFailure && !error.retryable
}

/** Whether the sound that was on its way must not be sent again. */
export function isForSound(error: unknown): boolean {
  return error instanceof GatewayFailure && SOUND_CODES.includes(error.code)
}

/** Whether a stream with another number of channels may do better. */
export function isForMode(error: unknown): boolean {
  return error instanceof GatewayFailure && !error.retryable && MODE_CODES.includes(error.code)
}

/** A failure that is as retryable as its code says. */
export function failureFor(code: string, message: string): GatewayFailure {
  return new GatewayFailure(code, message, isProtocolErrorCode(code) ? isRetryable(code) : RETRYABLE_CODES.includes(code))
}
