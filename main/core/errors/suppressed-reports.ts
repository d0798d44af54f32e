import { logger } from '../log/logger.ts'

const FLUSH_INTERVAL_MS = 10 * 60 * 1000

const log = logger.child({ service: 'ErrorReportNoise' })
const counts = new Map<string, number>()
const countedErrors = new WeakSet<object>()
let timer: NodeJS.Timeout | undefined

/** Counts a failure that is not worth a report. One error object counts once, whatever number of reports it would have made. */
export function recordSuppressedErrorReport(counter: string, error?: unknown): void {
  if (error instanceof Object) {
    if (countedErrors.has(error)) return
    countedErrors.add(error)
  }
  counts.set(counter, (counts.get(counter) ?? 0) + 1)
  timer ??= setInterval(flushSuppressedErrorReportCounts, FLUSH_INTERVAL_MS).unref()
}

/** Logs what was counted since the last time. */
export function flushSuppressedErrorReportCounts(): void {
  if (counts.size === 0) return
  const total = [...counts.values()].reduce((sum, count) => sum + count, 0)
  log.child({ suppressed_counts: Object.fromEntries(counts), suppressed_total: total }).info('error_reports_suppressed')
  counts.clear()
}
