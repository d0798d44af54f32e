/*
 * Adds up what a capture reports of itself piece by piece. Each update yields a new set of figures
 * and leaves the earlier one as it was. Sums grow, high waters keep their peak, the backlog takes
 * the latest value, and the two reported latencies differ in whether the first or the last
 * measurement stands.
 */
import { finiteNonNegative } from './capture-vocabulary.ts'

const SUMS = [
  'pauseCount',
  'resumeCount',
  'framesSent',
  'audioBytesSent',
  'partialCount',
  'finalCount',
  'delayedFinalCount',
  'outOfOrderCount',
  'persistenceEnqueuedCount',
  'persistenceAttachedHttpSuccessCount',
  'retryCount',
  'errorCount'
] as const
const HIGH_WATERS = [
  'persistenceBacklogHighWater',
  'desktopIpcHeldHighWater',
  'desktopIpcOldestHeldMs',
  'desktopIpcAttachQueueHighWater'
] as const

type Count = (typeof SUMS)[number] | (typeof HIGH_WATERS)[number] | 'persistenceBacklog'
type ReportedLatency = 'firstFinalLatencyMs' | 'finalizeLatencyMs'

/** The figures of one capture. A latency is null until it is measured. */
export type CaptureCounters = Record<Count, number> & Record<ReportedLatency | 'firstInterimLatencyMs', number | null>

/**
 * firstInterimLatencyMs is missing here, so an update cannot set it. The count of unknown wire
 * errors is accepted, but withProgress adds it to nothing.
 */
export type CaptureProgressUpdate = {
  [Field in Count | ReportedLatency | 'desktopIpcHeldDepth' | 'unknownWireErrorCount']?: number | undefined
}

export const INITIAL_COUNTERS: Readonly<CaptureCounters> = {
  ...(Object.fromEntries([...SUMS, ...HIGH_WATERS, 'persistenceBacklog'].map((count) => [count, 0])) as Record<Count, number>),
  firstInterimLatencyMs: null,
  firstFinalLatencyMs: null,
  finalizeLatencyMs: null
}

/** The figures after an update. What is no finite number of at least 0 does not count. */
export function withProgress(before: CaptureCounters, update: CaptureProgressUpdate): CaptureCounters {
  const counters = { ...before }
  // A current depth stands in for a peak that was not given: backlogs of 4 and then 1 leave a high
  // water of 4 and a backlog of 1.
  const peaks = {
    ...update,
    persistenceBacklogHighWater: update.persistenceBacklogHighWater ?? update.persistenceBacklog,
    desktopIpcHeldHighWater: update.desktopIpcHeldHighWater ?? update.desktopIpcHeldDepth
  }
  for (const sum of SUMS) counters[sum] += finiteNonNegative(update[sum]) ?? 0
  for (const peak of HIGH_WATERS) counters[peak] = Math.max(counters[peak], finiteNonNegative(peaks[peak]) ?? 0)
  counters.persistenceBacklog = finiteNonNegative(update.persistenceBacklog) ?? counters.persistenceBacklog
  // The first measurement stays: 900 and then 50 leaves 900. A 0 counts as measured, because only
  // null is replaced.
  counters.firstFinalLatencyMs ??= finiteNonNegative(update.firstFinalLatencyMs) ?? null
  counters.finalizeLatencyMs = finiteNonNegative(update.finalizeLatencyMs) ?? counters.finalizeLatencyMs
  return counters
}
