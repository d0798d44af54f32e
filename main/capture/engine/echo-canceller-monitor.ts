/*
 * Samples a running session on a timer to find out whether sound still comes and how well the echo
 * is removed. The owner notes every chunk, and each sample compares that count and the session's
 * processed frames with the sample before. Two silent samples in a row call the owner back;
 * otherwise figures are collected and logged at intervals. The timer runs from construction, so
 * the owner must call stop, which also writes the summary.
 */
import type { EchoCancelledCaptureSession } from '../echo-cancelled-capture-session.ts'
import { type EchoCancellerEnd, type EchoCancellerStatsArgs, logEchoCancellerStats } from '../echo-canceller-log.ts'
import type { EchoCancellerStats, LevelHistograms } from '../echo-canceller-stats.ts'
import { echoCancellerLevels, levelHistogramsDelta } from '../level-histograms.ts'
import { median, percentile } from '../medians.ts'

const ECHO_CANCELLER_SAMPLE_INTERVAL_MS = 5000
/**
 * With a sample every 5 s, 12 of them make one log entry a minute.
 */
const ECHO_CANCELLER_LOG_EVERY_SAMPLES = 12
/** Most values kept of each figure that the final summary takes a median of. */
const ECHO_CANCELLER_MAX_ERLE_SAMPLES = 2000
/** After this many samples in a row without sound, the echo-cancelled capture is given up. */
const ECHO_CANCELLER_IDLE_SAMPLES_BEFORE_FALLBACK = 2

/** What the log tells of a session beside its figures. */
type SessionFacts = Pick<EchoCancellerStatsArgs, 'durationMs' | 'inputRestarts' | 'bypassReason' | 'aecConfig'>

/** Watches a running echo-cancelled session: whether sound comes, and how well the echo is taken out. */
export class EchoCancellerMonitor {
  readonly #session: EchoCancelledCaptureSession
  readonly #getFacts: () => SessionFacts
  readonly #onSilence: () => void
  /**
   * Set up before the constructor's body has run, which is fine because the first sample comes 5 s
   * later.
   */
  readonly #nativeMonitorTimer = setInterval(() => this.#sampleNativeSession(), ECHO_CANCELLER_SAMPLE_INTERVAL_MS)
  #nativeMonitorTicks = 0
  #nativeChunksSinceSample = 0
  #nativeFramesAtLastSample = 0
  #nativeIdleSamples = 0
  readonly #nativeErleSamples: number[] = []
  readonly #nativeResidualEchoSamples: number[] = []
  #nativeLevelsLogged: LevelHistograms = {}

  constructor(session: EchoCancelledCaptureSession, getFacts: () => SessionFacts, onSilence: () => void) {
    this.#session = session
    this.#getFacts = getFacts
    this.#onSilence = onSilence
  }

  noteChunk(): void {
    this.#nativeChunksSinceSample++
  }

  /** Ends the watch with a summary in the log. */
  stop(routeChanges: number, end: EchoCancellerEnd): void {
    clearInterval(this.#nativeMonitorTimer)
    const stats = this.#session.stats()
    // The same stats serve as histograms, so the summary covers the whole session, while the
    // regular entries cover only what came since the last one.
    this.#log('echo-canceller-summary', stats, stats, {
      routeChanges,
      erleMedianDb: median(this.#nativeErleSamples),
      erleSamples: this.#nativeErleSamples.length,
      residualEchoLikelihoodMedian: median(this.#nativeResidualEchoSamples),
      residualEchoLikelihoodP90: percentile(this.#nativeResidualEchoSamples, 0.9),
      end
    })
  }

  #sampleNativeSession(): void {
    const stats = this.#session.stats()
    // Both signs must be missing. A session that processes frames but delivers no chunk is not
    // idle, nor is the reverse.
    const isIdle = this.#nativeChunksSinceSample === 0 && stats.framesProcessed <= this.#nativeFramesAtLastSample
    this.#nativeChunksSinceSample = 0
    this.#nativeFramesAtLastSample = stats.framesProcessed
    this.#nativeIdleSamples = isIdle ? this.#nativeIdleSamples + 1 : 0
    // With no sound from the start this is reached at 10 s. It returns before collecting, so the
    // figures of the second silent sample are left out.
    if (this.#nativeIdleSamples === ECHO_CANCELLER_IDLE_SAMPLES_BEFORE_FALLBACK) return this.#onSilence()

    // While the sound is left as it is, the figures would not tell how the canceller works, so
    // they stay out of the medians.
    if (!stats.bypass) {
      collect(this.#nativeErleSamples, stats.erleDb)
      collect(this.#nativeResidualEchoSamples, stats.residualEchoLikelihood)
    }
    if (++this.#nativeMonitorTicks % ECHO_CANCELLER_LOG_EVERY_SAMPLES > 0) return
    this.#log('echo-canceller-stats', stats, levelHistogramsDelta(stats, this.#nativeLevelsLogged))
    // Kept only after logging, so that each entry's histograms start where the last entry ended.
    this.#nativeLevelsLogged = stats
  }

  #log(
    event: Parameters<typeof logEchoCancellerStats>[0],
    stats: EchoCancellerStats,
    histograms: LevelHistograms,
    summary?: EchoCancellerStatsArgs['summary']
  ): void {
    const levels = echoCancellerLevels(histograms)
    logEchoCancellerStats(event, { stats, levels, ...this.#getFacts(), ...(summary && { summary }) })
  }
}

/**
 * Once full, the list keeps its first values and drops later ones: 2000 samples at 5 s are about 2
 * hours and 46 minutes without bypass.
 */
function collect(values: number[], value: number | undefined): void {
  if (value !== undefined && values.length < ECHO_CANCELLER_MAX_ERLE_SAMPLES) values.push(value)
}
