/*
 * Turns what happens to one recording into typed events on an emitter it is given, and into log
 * lines, breadcrumbs and captured exceptions. Events that carry a window id take it from the
 * constructor, while segments carry the window read from their own frame. Calls leave state behind
 * that the getters show: a count of dropped segments, the last gateway failure, and the need last
 * told, which decides whether the next one is told at all.
 */
import type { EventEmitter } from 'node:events'
import { type SegmentFrame, windowIdentityFrom } from '#packages/transcription-protocol/index.ts'
import type { CaptureMode } from '#shared/recording/capture-mode.ts'
import type { RecordingNeed } from '#shared/recording/recording-events.ts'
import { addRecordingBreadcrumb, captureException } from '../core/errors/error-reporting.ts'
import { messageOf } from '../core/errors/message-of.ts'
import type { speakerIdentification } from '../speakers/speaker-identification.ts'
import { GatewayFailure } from './gateway-failure.ts'
import { PROVIDER_EVENTS, type ProviderEvents } from './provider-events.ts'
import { log } from './provider-log.ts'
import { toTranscriptSegment } from './to-transcript-segment.ts'

/** What one recording tells: its events for the recording service, and its troubles for the log and the error reports. */
export class RecordingReports {
  readonly #windowId: string
  readonly #events: EventEmitter<ProviderEvents>
  readonly #speakerNaming: Pick<typeof speakerIdentification, 'attribute'>
  #droppedEmptySegments = 0
  #lastFailure: GatewayFailure | undefined
  #lacked: RecordingNeed | undefined

  constructor(windowId: string, events: EventEmitter<ProviderEvents>, speakerNaming: Pick<typeof speakerIdentification, 'attribute'>) {
    this.#windowId = windowId
    this.#events = events
    this.#speakerNaming = speakerNaming
  }

  get droppedEmptySegments(): number {
    return this.#droppedEmptySegments
  }

  get lastFailure(): GatewayFailure | undefined {
    return this.#lastFailure
  }

  segment(frame: SegmentFrame): void {
    // Blank text, partial or final, is counted and goes no further, so speaker naming is not asked
    // about it either.
    if (frame.text.trim() === '') {
      this.#droppedEmptySegments += 1
      return
    }
    const { track, is_final: isFinal, start_ms: startMs, end_ms: endMs } = frame
    const segment = toTranscriptSegment(frame)
    // An answer from speaker naming wins; without one the segment keeps the speaker it came with.
    // Partials are asked about too.
    const speaker = this.#speakerNaming.attribute({ track, isFinal, startMs, endMs }) ?? segment.speaker
    this.#events.emit(PROVIDER_EVENTS.REALTIME_TRANSCRIPT, {
      segment: { ...segment, speaker },
      isPartial: !isFinal,
      window: windowIdentityFrom(frame)
    })
  }

  reconnecting(attempt: number, maxAttempts: number): void {
    this.#events.emit(PROVIDER_EVENTS.RECONNECTING, { attempt, maxAttempts })
  }

  reconnected(isWhole: boolean): void {
    // Cleared before the event goes out, since listeners run synchronously and can read it. From
    // here on the same need is told again.
    this.#lacked = undefined
    this.#events.emit(PROVIDER_EVENTS.RECONNECTED, { isWhole })
  }

  /** What the recording was last said to lack. */
  get lacked(): RecordingNeed | undefined {
    return this.#lacked
  }

  reconnectFailed(lacked: RecordingNeed): void {
    // The same need twice and then another one gives two events, not three.
    if (lacked === this.#lacked) return
    this.#lacked = lacked
    this.#events.emit(PROVIDER_EVENTS.RECONNECT_FAILED, { windowId: this.#windowId, lacked })
  }

  /** The last segments did not come, or not all of them. */
  finalizeFailed(): void {
    const message = 'Transcription did not finish cleanly. Some of the last few seconds may be missing.'
    this.#events.emit(PROVIDER_EVENTS.ERROR, { type: 'gateway-finalize-failed', message, windowId: this.#windowId })
  }

  /** The recording ends, since no other stream would do better. */
  brokenOff(error: unknown): void {
    // Anything but a gateway failure leaves no trace in the log or in lastFailure here, yet the
    // recording ends with the same message.
    if (error instanceof GatewayFailure) this.streamFailed(error)
    const message = 'Transcription stopped and cannot be resumed automatically.'
    this.#events.emit(PROVIDER_EVENTS.ERROR, { type: 'gateway-stream-failed', message, windowId: this.#windowId })
    this.ended()
  }

  ended(lacked?: RecordingNeed): void {
    // Without a need the key is left out altogether, not set to undefined.
    this.#events.emit(PROVIDER_EVENTS.RECORDING_ENDED, { windowId: this.#windowId, ...(lacked && { lacked }) })
  }

  streamFailed(failure: GatewayFailure): void {
    const { code, retryable } = failure
    // Kept for retryable failures as well, so a value here does not mean that the recording is
    // over.
    this.#lastFailure = failure
    log.warn('Gateway stream failed: %s (retryable=%s)', code, retryable)
    addRecordingBreadcrumb({ message: 'gateway_stream_failed', level: 'warning', data: { code, retryable } })
    // A failure that can be retried stops at a warning and a breadcrumb; only a terminal one
    // becomes an exception.
    if (retryable) return
    captureException(new Error(`Gateway stream terminal failure: ${code}`), {
      tags: { recording_phase: 'gateway_stream', gateway_error_code: code }
    })
  }

  /**
   * Emits nothing and does not end the recording; a need is told through reconnectFailed.
   */
  reopenExhausted(attempts: number): void {
    log.error('All %d stream reopen attempts failed — listening on until there is a connection', attempts)
    captureException(new Error('Gateway stream reopen exhausted'), { tags: { recording_phase: 'gateway_reopen_exhausted' } })
  }

  rolloverFailed(error: unknown, from: CaptureMode, to: CaptureMode): void {
    log.error('Topology rollover failed: %s', messageOf(error, String(error)))
    captureException(error, {
      tags: { recording_phase: 'gateway_topology_rollover' },
      contexts: { recording: { from_mode: from, to_mode: to } }
    })
  }
}
