// @vitest-environment happy-dom
import type { PostHog } from 'posthog-js'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { setAnalyticsClient, withAnalyticsClient } from './analytics-client.ts'
import { reportEvent, setAnalyticsRouteResolver } from './report-event.ts'

const capture = vi.fn()
const get_session_id = vi.fn<() => string>()
const client = { capture, get_session_id } as unknown as PostHog

beforeEach(() => {
  // Fake time stands still until a test moves it, which fixes each event's Date and holds back the
  // 10-second gathering timer.
  vi.useFakeTimers({ now: 1000 })
  // The idle callback runs at once, which leaves the gathering timer as the only wait.
  vi.stubGlobal('requestIdleCallback', (run: () => void) => run())
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.resetAllMocks()
  vi.useRealTimers()
  // With a sink left behind, reportEvent would return before it queued anything for the client.
  delete window.__kiroaAnalyticsSink
  setAnalyticsRouteResolver(() => undefined)
})

// This has to run before the other tests: the analytics module keeps its client from one test to
// the next, and the queue must build up here without one.
it('keeps the first events, in order and with their own time and page, until the client is loaded', () => {
  get_session_id.mockReturnValue('s1')
  setAnalyticsRouteResolver((path) => `pattern of ${path}`)
  window.location.hash = '#/login'
  reportEvent('app', 'ready')
  window.location.hash = '#/events'
  vi.setSystemTime(2000)
  reportEvent('route', 'viewed')
  vi.setSystemTime(3000)

  // Serves the queue at once, without a timer. The session id is read only now, whereas path and
  // timestamp were fixed by each reportEvent call.
  setAnalyticsClient(client)
  expect(capture.mock.calls).toEqual([
    [
      'app_ready',
      expect.objectContaining({ path: 'pattern of /login', session_id: 's1' }),
      expect.objectContaining({ timestamp: new Date(1000) })
    ],
    [
      'route_viewed',
      expect.objectContaining({ path: 'pattern of /events', session_id: 's1' }),
      expect.objectContaining({ timestamp: new Date(2000) })
    ]
  ])
})

it('names the event and says where it happened', () => {
  setAnalyticsClient(client)
  // The first event gets "s1"; the second gets an empty id, which falls back to "unknown".
  get_session_id.mockReturnValueOnce('s1').mockReturnValue('')
  setAnalyticsRouteResolver((path) => `pattern of ${path}`)

  window.location.hash = '#/meetings/1?tab=notes#part'
  // The caller's path and session_id lose, because they are spread before the context.
  reportEvent('dock', 'open_interactive', { size: 2, path: 'mine', session_id: 'mine' })
  vi.runAllTimers()
  expect(capture).toHaveBeenLastCalledWith(
    'dock_open_interactive',
    expect.objectContaining({ size: 2, path: 'pattern of /meetings/1', session_id: 's1' }),
    expect.anything()
  )

  window.location.hash = ''
  reportEvent('dock', 'closed')
  vi.runAllTimers()
  expect(capture).toHaveBeenLastCalledWith(
    'dock_closed',
    expect.objectContaining({ path: 'pattern of /', session_id: 'unknown' }),
    expect.anything()
  )
})

it('gathers events, but not beyond a change of user or the page’s end', () => {
  setAnalyticsClient(client)
  reportEvent('user', 'signed_out')
  expect(capture).not.toHaveBeenCalled()
  // Serves everything queued before its own callback, so signed_out is already captured here
  // although no timer has run.
  withAnalyticsClient(() => expect(capture).toHaveBeenCalledOnce())

  reportEvent('route', 'viewed')
  window.dispatchEvent(new Event('pagehide'))
  expect(capture).toHaveBeenCalledTimes(2)
})

it('never fails, and gives a sink everything', () => {
  const fail = () => {
    throw new Error('broken')
  }
  setAnalyticsClient(client)
  capture.mockImplementation(fail)
  setAnalyticsRouteResolver(fail)
  get_session_id.mockImplementation(fail)
  reportEvent('route', 'viewed')
  vi.runAllTimers()
  expect(capture).toHaveBeenCalledExactlyOnceWith(
    'route_viewed',
    expect.objectContaining({ path: '/unknown', session_id: 'unknown' }),
    expect.anything()
  )

  window.__kiroaAnalyticsSink = { capture: vi.fn(fail) }
  // The sink is called directly and its exception swallowed; the client's count stays at the one
  // earlier call.
  reportEvent('route', 'viewed')
  expect(window.__kiroaAnalyticsSink.capture).toHaveBeenCalledOnce()
  expect(capture).toHaveBeenCalledOnce()
})
