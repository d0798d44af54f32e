import { addRecordingBreadcrumb } from '../core/errors/error-reporting.ts'
import { log } from './provider-log.ts'
import { type CoverageSnapshot, RecordingCoverage } from './recording-coverage.ts'

/** How much of a recording is saved, and how much audio may have been lost with its streams. */
export interface RecordingCoverageSnapshot extends CoverageSnapshot {
  lastHandoffMs: number | null
  unhandedAudioMsTotal: number
  /** How many streams were lost whose gateway never said how far it had come. */
  resumeBoundUnavailableCount: number
}

/**
 * A recording's own clock, by which the gateway says when a sentence was spoken. As long as a stream takes audio it counts that; each
 * next stream sets it to the time that has passed.
 */
export class RecordingTimeline {
  readonly coverage = new RecordingCoverage()
  #deliveredPcmMs = 0
  #positionMs = 0
  /** Up to here the gateway has handed the audio on. */
  #lastHandoffMs: number | undefined
  /** Delivered audio that the gateway still held when its stream was lost, and up to where that is counted. */
  #unhandedAudioMsTotal = 0
  #unhandedCountedThroughMs = 0
  #resumeBoundUnavailableCount = 0

  /** How much audio the streams have taken, in milliseconds with their fraction. */
  get deliveredPcmMs(): number {
    return this.#deliveredPcmMs
  }

  /** Where that ends, in milliseconds with their fraction. The next audio lies there. */
  get positionMs(): number {
    return this.#positionMs
  }

  noteDelivered(durationMs: number): void {
    this.#deliveredPcmMs += durationMs
    this.#positionMs += durationMs
  }

  observeHandoff(handoffMs: number | undefined): void {
    if (handoffMs !== undefined) this.#lastHandoffMs = Math.max(handoffMs, this.#lastHandoffMs ?? 0)
  }

  coverageSnapshot(): RecordingCoverageSnapshot {
    return {
      ...this.coverage.snapshot(),
      lastHandoffMs: this.#lastHandoffMs ?? null,
      unhandedAudioMsTotal: this.#unhandedAudioMsTotal,
      resumeBoundUnavailableCount: this.#resumeBoundUnavailableCount
    }
  }

  /**
   * A stream is replaced: counts what the gateway still held, and moves on to the next one's first audio, which was heard so long after
   * the recording's. It never goes back, so that nothing is written down twice.
   */
  noteReplacement(heardAtMs: number): number {
    const deliveredPcmMs = Math.floor(this.#deliveredPcmMs)
    const unhandedMs = Math.max(0, Math.floor(this.#positionMs) - Math.max(this.#lastHandoffMs ?? 0, this.#unhandedCountedThroughMs))
    const watermarkMs = this.coverage.resumeOffsetMs
    const offsetMs = Math.max(Math.floor(this.#positionMs), watermarkMs, heardAtMs)
    this.#positionMs = offsetMs
    this.#unhandedCountedThroughMs = offsetMs
    const positions = { timeline_offset_ms: offsetMs, delivered_pcm_ms: deliveredPcmMs, coverage_watermark_ms: watermarkMs }
    if (this.#lastHandoffMs === undefined) {
      this.#resumeBoundUnavailableCount += 1
      log.warn('Gateway published no resume position; residual gap at this reconnect is unmeasurable')
      addRecordingBreadcrumb({ message: 'stream_resume_bound_unavailable', data: positions })
      return offsetMs
    }
    this.#unhandedAudioMsTotal += unhandedMs
    log.info(
      'Replacement stream offset %dms (delivered %dms, gateway handoff %dms, unhanded %dms, watermark %dms)',
      offsetMs,
      deliveredPcmMs,
      this.#lastHandoffMs,
      unhandedMs,
      watermarkMs
    )
    addRecordingBreadcrumb({
      message: 'stream_resume_offset',
      data: {
        ...positions,
        gateway_handoff_ms: this.#lastHandoffMs,
        unhanded_audio_ms: unhandedMs,
        unhanded_audio_ms_total: this.#unhandedAudioMsTotal
      }
    })
    return offsetMs
  }
}
