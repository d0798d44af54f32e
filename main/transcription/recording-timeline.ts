import { audioDurationMs, type ChannelCount } from '#packages/transcription-protocol/index.ts'
import { addRecordingBreadcrumb } from '../core/errors/error-reporting.ts'
import { logger } from '../core/log/logger.ts'
import { type CoverageSnapshot, RecordingCoverage } from './recording-coverage.ts'

const log = logger.child({ service: 'GatewayProvider' })

/** How much of a recording is saved, and how much audio may have been lost with its streams. */
export interface RecordingCoverageSnapshot extends CoverageSnapshot {
  lastHandoffMs: number | null
  unhandedAudioMsTotal: number
  /** How many streams were lost whose gateway never said how far it had come. */
  resumeBoundUnavailableCount: number
}

/** A recording's own clock. It counts the audio that its streams have taken, so it stands still while nothing is sent. */
export class RecordingTimeline {
  readonly coverage = new RecordingCoverage()
  #deliveredMs = 0
  /** Up to here the gateway has handed the audio on. */
  #handoffMs: number | undefined
  /** Delivered audio that the gateway still held when its stream was lost, and up to where that is counted. */
  #unhandedMsTotal = 0
  #countedThroughMs = 0
  #unknownHandoffs = 0

  /** Milliseconds with their fraction. */
  get deliveredMs(): number {
    return this.#deliveredMs
  }

  get positionMs(): number {
    return Math.floor(this.#deliveredMs)
  }

  noteDelivered(byteLength: number, channels: ChannelCount): void {
    this.#deliveredMs += audioDurationMs(byteLength, channels)
  }

  noteHandoff(handoffMs: number | undefined): void {
    if (handoffMs !== undefined) this.#handoffMs = Math.max(handoffMs, this.#handoffMs ?? 0)
  }

  coverageSnapshot(): RecordingCoverageSnapshot {
    return {
      ...this.coverage.snapshot(),
      lastHandoffMs: this.#handoffMs ?? null,
      unhandedAudioMsTotal: this.#unhandedMsTotal,
      resumeBoundUnavailableCount: this.#unknownHandoffs
    }
  }

  /** Where the next stream begins: after all audio that was sent, so that nothing is written down twice. */
  replacementOffsetMs(): number {
    const deliveredMs = this.positionMs
    const watermarkMs = this.coverage.resumeOffsetMs
    const offsetMs = Math.max(deliveredMs, watermarkMs)
    const positions = { timeline_offset_ms: offsetMs, delivered_pcm_ms: deliveredMs, coverage_watermark_ms: watermarkMs }
    if (this.#handoffMs === undefined) {
      this.#unknownHandoffs += 1
      log.warn('Gateway published no resume position; residual gap at this reconnect is unmeasurable')
      addRecordingBreadcrumb({ message: 'stream_resume_bound_unavailable', data: positions })
      return offsetMs
    }
    const unhandedMs = Math.max(0, deliveredMs - Math.max(this.#handoffMs, this.#countedThroughMs))
    this.#unhandedMsTotal += unhandedMs
    this.#countedThroughMs = deliveredMs
    log.info(
      'Replacement stream offset %dms (delivered %dms, gateway handoff %dms, unhanded %dms, watermark %dms)',
      offsetMs,
      deliveredMs,
      this.#handoffMs,
      unhandedMs,
      watermarkMs
    )
    addRecordingBreadcrumb({
      message: 'stream_resume_offset',
      data: {
        ...positions,
        gateway_handoff_ms: this.#handoffMs,
        unhanded_audio_ms: unhandedMs,
        unhanded_audio_ms_total: this.#unhandedMsTotal
      }
    })
    return offsetMs
  }
}
