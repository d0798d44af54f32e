import { logger } from '../log/logger.ts'

/** What is worth knowing of a start, in the order of the report. */
const STARTUP_MARKS = ['main_loaded', 'app_ready', 'first_window_shown', 'renderer_app_ready'] as const
type StartupMark = (typeof STARTUP_MARKS)[number]

const REPORT_TIMEOUT_MS = 60_000

const log = logger.child({ service: 'StartupTiming' })
const marks = new Map<StartupMark, number>()
let isReported = false
let timer: NodeJS.Timeout | undefined

/** Notes when the process reached a stage; only the first time counts. */
export function markStartup(mark: StartupMark, time = performance.now()): void {
  if (marks.has(mark)) return
  marks.set(mark, Math.round(time))
  if (marks.has('renderer_app_ready') && marks.has('first_window_shown')) reportStartupTiming()
  else if (mark === 'app_ready' && !isReported) timer = setTimeout(reportStartupTiming, REPORT_TIMEOUT_MS).unref()
}

function reportStartupTiming(): void {
  if (isReported) return
  isReported = true
  clearTimeout(timer)
  log.child({ startup: buildStartupTimingSummary(marks) }).info('Startup timing')
}

function buildStartupTimingSummary(times: ReadonlyMap<StartupMark, number>): Record<string, number | boolean> {
  const reached = STARTUP_MARKS.filter((mark) => times.has(mark))
  return {
    ...Object.fromEntries(reached.map((mark) => [`${mark}_ms`, times.get(mark)!])),
    complete: reached.length === STARTUP_MARKS.length
  }
}
