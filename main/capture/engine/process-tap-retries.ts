const PROCESS_TAP_RETRY_DELAYS_MS = [500, 1500]
const PROCESS_TAP_BACKGROUND_RETRY_DELAYS_MS = [2000, 5000, 10_000, 20_000, 30_000]
/** The delay of every background retry after those. */
const PROCESS_TAP_BACKGROUND_RETRY_INTERVAL_MS = 30_000
const PROCESS_TAP_MAX_BACKGROUND_RETRIES = 20

/** Why a process tap did not start. */
export interface ProcessTapStartFailure {
  /** The system said so later or at once, or it said nothing. */
  reason: 'async-native' | 'sync-native' | 'timeout'
  stage: string
  /** The system's own error number. */
  status?: number | undefined
}

/** What follows a failed start; "fallback" is the screen-capture helper. */
export interface ProcessTapNextStep {
  outcome: 'retry' | 'background-retry' | 'fallback' | 'give-up'
  /** Until the next attempt, if there is one. */
  delayMs?: number
}

/** Decides what follows the failed attempt with this number, counted from 1. */
export function nextAfterAsyncFailure(attempt: number, reason: ProcessTapStartFailure['reason'], mayFallBack: boolean): ProcessTapNextStep {
  const quickRetries = PROCESS_TAP_RETRY_DELAYS_MS.length
  // Only a device that is not ready yet may be ready soon.
  if (reason !== 'async-native' && attempt <= quickRetries + 1) return { outcome: 'fallback' }
  const quickDelayMs = PROCESS_TAP_RETRY_DELAYS_MS[attempt - 1]
  if (quickDelayMs !== undefined) return { outcome: 'retry', delayMs: quickDelayMs }

  const backgroundRetries = attempt - quickRetries - 1
  if (backgroundRetries === 0 && mayFallBack) return { outcome: 'fallback' }
  if (backgroundRetries >= PROCESS_TAP_MAX_BACKGROUND_RETRIES) return { outcome: 'give-up' }
  const delayMs = PROCESS_TAP_BACKGROUND_RETRY_DELAYS_MS[backgroundRetries] ?? PROCESS_TAP_BACKGROUND_RETRY_INTERVAL_MS
  return { outcome: 'background-retry', delayMs }
}
