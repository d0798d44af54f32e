import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { mainLogFile } from '../log/main-log.ts'
import { filterErrorReport } from './report-filter.ts'
import { flushSuppressedErrorReportCounts } from './suppressed-reports.ts'

const write = vi.fn<(line: string) => void>()
mainLogFile.attach({ write, close() {} })

beforeEach(() => {
  flushSuppressedErrorReportCounts()
  write.mockClear()
})
afterEach(() => void vi.useRealTimers())

const thrown = (type: string, value: string) => ({ exception: { values: [{ type, value }] } })
const withCode = (code: string) => Object.assign(new Error('read failed'), { code })

/** What the filter does with a report: it is sent, dropped, or dropped and counted. */
function fateOf(event: Parameters<typeof filterErrorReport>[0], originalException?: unknown): string {
  const sent = filterErrorReport(event, { originalException })
  flushSuppressedErrorReportCounts()
  const line = write.mock.lastCall?.[0]
  write.mockClear()
  if (sent) return 'sent'
  return line ? (/"suppressed_counts":\{"(\w+)":1\}/.exec(line)?.[1] ?? line) : 'dropped'
}

it.each([
  ['a rejected session', { message: 'API 401' }, undefined, 'dropped'],
  ['another API failure', { message: 'API 4011' }, undefined, 'sent'],
  ['a cancelled request', thrown('AbortError', 'This operation was aborted'), undefined, 'dropped'],
  ['a closed pipe', { message: 'write EPIPE' }, undefined, 'dropped'],
  ['a system code', thrown('Error', 'read failed'), withCode('ETIMEDOUT'), 'network_timeout'],
  ['a system code on the cause', thrown('TypeError', 'x'), new TypeError('x', { cause: withCode('ENETDOWN') }), 'network_offline'],
  ['an unknown code', thrown('Error', 'read failed'), withCode('toString'), 'sent'],
  ['a timeout known by its name', {}, new DOMException('late', 'TimeoutError'), 'network_timeout'],
  ['a failed fetch with blanks around', thrown('TypeError', ' fetch failed '), undefined, 'network_fetch_failed'],
  ['a longer text that begins alike', thrown('TypeError', 'fetch failed to start'), undefined, 'sent'],
  ['the web engine in a message', { message: 'load: net::ERR_NAME_NOT_RESOLVED' }, undefined, 'network_dns'],
  ['a fault of our own', thrown('RangeError', 'out of range'), new RangeError('out of range'), 'sent']
])('%s', (_name, event, originalException, fate) => {
  expect(fateOf(event, originalException)).toBe(fate)
})

it('logs the counts every ten minutes, each error object once', async () => {
  vi.useFakeTimers()
  vi.resetModules()
  const { recordSuppressedErrorReport } = await import('./suppressed-reports.ts')
  const log = await import('../log/main-log.ts')
  log.mainLogFile.attach({ write, close() {} })
  const error = withCode('ECONNRESET')
  for (let time = 0; time < 3; time++) recordSuppressedErrorReport('network_connection', error)
  recordSuppressedErrorReport('http_404')
  recordSuppressedErrorReport('http_404')
  vi.advanceTimersByTime(10 * 60_000 - 1)
  expect(write).not.toHaveBeenCalled()
  vi.advanceTimersByTime(20 * 60_000)
  expect(write).toHaveBeenCalledOnce()
  expect(write.mock.lastCall?.[0]).toContain(
    '[ErrorReportNoise] error_reports_suppressed {"suppressed_counts":{"network_connection":1,"http_404":2},"suppressed_total":3}'
  )
})

it.each(['https://ann:hunter2@kiroa.test/a', 'https://ann:hunter/2@kiroa.test/a'])(
  'sends no password of a failed request to %s',
  async (url) => {
    const { name, message } = (await fetch(url).catch((error: unknown) => error)) as Error
    expect(message).toContain('hunter')
    const sent = JSON.stringify(filterErrorReport({ message, ...thrown(name, message) }, {}))
    expect(sent).toContain('https://<redacted>@kiroa.test/a')
    expect(sent).not.toContain('hunter')
  }
)
