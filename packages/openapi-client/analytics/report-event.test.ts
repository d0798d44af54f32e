// @vitest-environment happy-dom
import { posthog } from 'posthog-js'
import { afterEach, expect, it, vi } from 'vitest'
import { reportEvent, setAnalyticsRouteResolver } from './report-event.ts'

afterEach(() => {
  vi.restoreAllMocks()
  delete window.__kiroaAnalyticsSink
  setAnalyticsRouteResolver(() => undefined)
})

it('names the event and says where it happened', () => {
  const capture = vi.spyOn(posthog, 'capture').mockReturnValue(undefined)
  vi.spyOn(posthog, 'get_session_id').mockReturnValueOnce('s1').mockReturnValue('')
  const resolver = vi.fn((path: string) => `pattern of ${path}`)
  setAnalyticsRouteResolver(resolver)
  window.location.hash = '#/meetings/1?tab=notes#part'
  reportEvent('dock', 'open_interactive', { size: 2, path: 'mine', session_id: 'mine' })
  expect(capture).toHaveBeenLastCalledWith(
    'dock_open_interactive',
    expect.objectContaining({ size: 2, path: 'pattern of /meetings/1', session_id: 's1' })
  )
  window.location.hash = ''
  reportEvent('dock', 'closed')
  expect(capture).toHaveBeenLastCalledWith('dock_closed', expect.objectContaining({ path: 'pattern of /', session_id: 'unknown' }))
})

it('never fails, and gives a sink everything', () => {
  const fail = () => {
    throw new Error('broken')
  }
  const capture = vi.spyOn(posthog, 'capture').mockImplementation(fail)
  setAnalyticsRouteResolver(fail)
  vi.spyOn(posthog, 'get_session_id').mockImplementation(fail)
  reportEvent('route', 'viewed')
  expect(capture).toHaveBeenCalledExactlyOnceWith('route_viewed', expect.objectContaining({ path: '/unknown', session_id: 'unknown' }))
  window.__kiroaAnalyticsSink = { capture: vi.fn(fail) }
  reportEvent('route', 'viewed')
  expect(window.__kiroaAnalyticsSink.capture).toHaveBeenCalledOnce()
  expect(capture).toHaveBeenCalledOnce()
})
