import { addRecordingBreadcrumb } from '../../core/errors/error-reporting.ts'
import type { EchoCancelledCaptureSession } from '../echo-cancelled-capture-session.ts'
import { log } from './engine-log.ts'

/** Longest wait for an echo-cancelled capture to end before the next one starts anyway. */
const NATIVE_TEARDOWN_TIMEOUT_MS = 2000

/** The echo-cancelled sessions that were stopped and still hold their devices, which the next capture needs. */
export class NativeTeardowns {
  readonly #nativeTeardowns = new Set<EchoCancelledCaptureSession>()
  #nativeTeardownTimer: NodeJS.Timeout | undefined
  /** Only one at a time: a run of capture has one start. */
  #nativeTeardownWaiters: (() => void) | undefined

  trackNativeTeardown(session: EchoCancelledCaptureSession): void {
    this.#nativeTeardowns.add(session)
    clearTimeout(this.#nativeTeardownTimer)
    this.#nativeTeardownTimer = setTimeout(() => {
      log.warn('Echo-cancelled capture teardown not reported within %dms — starting anyway', NATIVE_TEARDOWN_TIMEOUT_MS)
      addRecordingBreadcrumb({ message: 'echo_canceller_teardown_timeout', level: 'warning' })
      this.#nativeTeardowns.clear()
      this.#runNativeTeardownWaiters()
    }, NATIVE_TEARDOWN_TIMEOUT_MS)
  }

  nativeTeardownFinished(session: EchoCancelledCaptureSession): void {
    if (!this.#nativeTeardowns.delete(session) || this.#nativeTeardowns.size > 0) return
    clearTimeout(this.#nativeTeardownTimer)
    this.#runNativeTeardownWaiters()
  }

  /** Runs the start of a capture at once, or as soon as the devices are free. */
  afterNativeTeardown(start: () => void): void {
    this.#nativeTeardownWaiters = start
    if (this.#nativeTeardowns.size === 0) this.#runNativeTeardownWaiters()
  }

  get nativeStartDeferred(): boolean {
    return this.#nativeTeardownWaiters !== undefined
  }

  forgetWaitingStart(): void {
    this.#nativeTeardownWaiters = undefined
  }

  #runNativeTeardownWaiters(): void {
    const start = this.#nativeTeardownWaiters
    this.#nativeTeardownWaiters = undefined
    start?.()
  }
}
