import { addRecordingBreadcrumb } from '../../core/errors/error-reporting.ts'
import { NATIVE_TEARDOWN_TIMEOUT_MS } from '../capture-limits.ts'
import type { EchoCancelledCaptureSession } from '../echo-cancelled-capture-session.ts'
import { log } from './engine-log.ts'

/** The echo-cancelled sessions that were stopped and still hold their devices, which the next capture needs. */
export class NativeTeardowns {
  readonly #pending = new Set<EchoCancelledCaptureSession>()
  #timer: NodeJS.Timeout | undefined
  #waitingStart: (() => void) | undefined

  add(session: EchoCancelledCaptureSession): void {
    this.#pending.add(session)
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      log.warn('Echo-cancelled capture teardown not reported within %dms — starting anyway', NATIVE_TEARDOWN_TIMEOUT_MS)
      addRecordingBreadcrumb({ message: 'echo_canceller_teardown_timeout', level: 'warning' })
      this.#pending.clear()
      this.#runWaitingStart()
    }, NATIVE_TEARDOWN_TIMEOUT_MS)
  }

  finish(session: EchoCancelledCaptureSession): void {
    if (!this.#pending.delete(session) || this.#pending.size > 0) return
    clearTimeout(this.#timer)
    this.#runWaitingStart()
  }

  /** Runs the start of a capture at once, or as soon as the devices are free. */
  whenFree(start: () => void): void {
    this.#waitingStart = start
    if (this.#pending.size === 0) this.#runWaitingStart()
  }

  get isStartWaiting(): boolean {
    return this.#waitingStart !== undefined
  }

  forgetWaitingStart(): void {
    this.#waitingStart = undefined
  }

  #runWaitingStart(): void {
    const start = this.#waitingStart
    this.#waitingStart = undefined
    start?.()
  }
}
