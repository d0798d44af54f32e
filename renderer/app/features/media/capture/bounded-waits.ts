import { PERMISSION_TIMEOUT } from '#shared/media/capture-source.ts'
import { TimeoutError, withTimeout } from '../../../base/time/with-timeout.ts'

/** No wait for the browser's media, or for an answer of the main process, is longer. */
export const OPERATION_TIMEOUT_MS = 10_000
/** What was filmed is kept for longer: the main process can stand still for a minute, and then takes it. */
export const HAND_OVER_TIMEOUT_MS = 2 * 60_000

/** The operation's outcome, or what `late` makes of its silence. */
export function withFallback<Result, Late>(
  operation: Promise<Result>,
  late: () => Late,
  limitMs = OPERATION_TIMEOUT_MS
): Promise<Result | Late> {
  return withTimeout(operation, limitMs).catch((failure: unknown) => {
    if (failure instanceof TimeoutError) return late()
    throw failure
  })
}

/** For an operation that may wait until the user has answered the system. */
export function withRejectingTimeout<Result>(operation: Promise<Result>, message: string, name = PERMISSION_TIMEOUT): Promise<Result> {
  return withFallback(operation, () => {
    throw Object.assign(new Error(message), { name })
  })
}

/** The operation's outcome, unless the wait is called off first. */
export function unlessAborted<Result>(operation: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
    if (signal.aborted) reject(signal.reason)
    operation.then(resolve, reject)
  })
}

export function cancellation(message: string): Error {
  return new DOMException(message, 'AbortError')
}
