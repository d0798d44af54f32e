import type { CaptureResult, LiveInsightCaptureRequest } from '#packages/live-insights/index.ts'
import { TimeoutError, withTimeout } from '../../../base/time/with-timeout.ts'

const CAPTURE_RETRY_POLICY = { attempts: 8, attemptTimeoutMs: 35_000, baseMs: 1000, maxMs: 30_000 }

type Send = (request: LiveInsightCaptureRequest) => Promise<CaptureResult>
type OnDone = (request: LiveInsightCaptureRequest, result: CaptureResult, attempts: number) => void

/** Sends the reports of one session, one at a time. The newest takes the place of any that is not through yet. */
export class CaptureLane {
  readonly #send: Send
  readonly #onDone: OnDone
  #pending: { request: LiveInsightCaptureRequest; sends: number } | undefined
  #isInFlight = false
  #retryTimer: ReturnType<typeof setTimeout> | undefined

  /** The callback hears of the report after which the lane is empty. */
  constructor(send: Send, onDone: OnDone) {
    this.#send = send
    this.#onDone = onDone
  }

  queue(request: LiveInsightCaptureRequest): void {
    // A heartbeat would take back a pause or a finish.
    if (request.action === 'heartbeat' && this.#pending && this.#pending.request.action !== 'heartbeat') return
    clearTimeout(this.#retryTimer)
    this.#pending = { request, sends: 0 }
    this.#pump()
  }

  /** Forgets what is pending. An answer that still comes is ignored. */
  drop(): void {
    clearTimeout(this.#retryTimer)
    this.#pending = undefined
  }

  #pump(): void {
    const pending = this.#pending
    if (!pending || this.#isInFlight) return
    const { request } = pending
    this.#isInFlight = true
    pending.sends++
    void this.#attempt(request).then((result) => {
      this.#isInFlight = false
      if (this.#pending !== pending) return this.#pump()
      if (result.kind === 'failed' && request.action !== 'heartbeat' && pending.sends < CAPTURE_RETRY_POLICY.attempts) {
        this.#retryTimer = setTimeout(() => this.#pump(), retryDelayMs(pending.sends - 1))
        return
      }
      this.#pending = undefined
      this.#onDone(request, result, pending.sends)
    })
  }

  /** Never fails. */
  async #attempt(request: LiveInsightCaptureRequest): Promise<CaptureResult> {
    try {
      return await withTimeout(this.#send(request), CAPTURE_RETRY_POLICY.attemptTimeoutMs)
    } catch (error) {
      if (error instanceof TimeoutError) return { kind: 'failed', reason: 'no answer in time' }
      return { kind: 'failed', reason: (error instanceof Error && error.message) || 'capture call failed' }
    }
  }
}

function retryDelayMs(retriesSoFar: number): number {
  const ceiling = Math.min(CAPTURE_RETRY_POLICY.maxMs, CAPTURE_RETRY_POLICY.baseMs * 2 ** retriesSoFar)
  return Math.round(ceiling * (0.5 + 0.5 * Math.random()))
}
