import { logger } from '../core/log/logger.ts'
import { UNKNOWN_AUDIO_OUTPUT_DETAILS } from '../core/sound/audio-output-details.ts'
import { resolveOutputDetails, type EchoCancellationBypassReason } from './audio-output.ts'
import { outputRouteFields, type EchoCancellerConfigName } from './capture-route-log.ts'
import { parseEchoCancellerFailure } from './echo-canceller-failure.ts'
import type { EchoCancellerStats } from './echo-canceller-stats.ts'
import type { EchoCancellerLevels } from './level-histograms.ts'
import { logStructured } from './structured-log.ts'

export function aecConfigName(stockConfig: boolean): EchoCancellerConfigName {
  return stockConfig ? 'stock' : 'tuned'
}

/** Whether a failure comes from the first start of a session or later. */
export type EchoCancellerPhase = 'start' | 'running'

export type EchoCancellerEnd = 'stopped' | 'restarted' | 'failed'

export interface EchoCancellerStatsArgs {
  stats: EchoCancellerStats
  levels: EchoCancellerLevels
  durationMs: number
  /** How often this recording moved to a new microphone. */
  inputRestarts: number
  bypassReason: EchoCancellationBypassReason
  aecConfig: EchoCancellerConfigName
  /** Of the whole session, when it has ended. */
  summary?: {
    routeChanges: number
    erleMedianDb: number | undefined
    erleSamples: number
    residualEchoLikelihoodMedian: number | undefined
    residualEchoLikelihoodP90: number | undefined
    end: EchoCancellerEnd
  }
}

const SERVICE = 'EchoCanceller'
const log = logger.child({ service: SERVICE })

/** Logs that the echo-cancelled capture is given up, at its start or later. */
export function logEchoCancellerFallback({ phase, failure }: { phase: EchoCancellerPhase; failure: string | undefined }): void {
  const { reason, status } = parseEchoCancellerFailure(failure)
  log.warn('Echo-cancelled capture failed (%s, %s) — falling back', phase, reason)
  logEvent('echo-canceller-fallback', { phase, reason, ...(status !== undefined && { status }), ...outputRoute() })
}

/** Logs how well the echo canceller works, once in a while and at the end of its session. */
export function logEchoCancellerStats(event: 'echo-canceller-stats' | 'echo-canceller-summary', args: EchoCancellerStatsArgs): void {
  const { stats, levels, durationMs, inputRestarts, bypassReason, aecConfig, summary } = args
  logEvent(event, {
    ...scalars(stats),
    ...scalars(levels),
    durationMs: Math.round(durationMs),
    inputRestarts,
    bypassReason,
    aecConfig,
    ...summary,
    ...outputRoute()
  })
}

function logEvent(event: string, fields: object): void {
  logStructured(SERVICE, 'echo_canceller', event, fields)
}

function outputRoute(): object {
  try {
    return outputRouteFields(resolveOutputDetails())
  } catch {
    return outputRouteFields(UNKNOWN_AUDIO_OUTPUT_DETAILS)
  }
}

/** The numbers and switches of a record; histograms are too long for a log line. */
function scalars(record: object): object {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => typeof value === 'number' || typeof value === 'boolean'))
}
