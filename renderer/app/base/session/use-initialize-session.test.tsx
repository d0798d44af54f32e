/*
 * Runs useInitializeSession against a fake desktop bridge, with logout and navigation mocked and
 * the clock faked. The tests steer what the backend answers and who signs in, let time pass, and
 * then look at the hook's state, the reported events and the calls to logout and navigate. They
 * cover failed loads, sign-ins that overtake a load, expiry and the emptying of the query cache.
 */
import { QueryObserver } from '@tanstack/react-query'
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { ann, answer, fakeDesktopBridge } from '../testing/fake-desktop-bridge.ts'
import { showSignInNotice, useSignInNotice } from './sign-in-notice.ts'
import { useInitializeSession } from './use-initialize-session.ts'

/**
 * Vitest moves vi.mock above the imports, so the mock it uses has to be hoisted too. useNavigate
 * returns the same function on each render, as the hook's effect depends on it and would otherwise
 * load again.
 */
const navigate = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => navigate }))

/**
 * What the main process holds about a sign-in; the two records below have the shape of the
 * backend's answer, and the ids have to agree between them.
 */
const bob = { token: 'bob’s token', userId: 'bob', orgId: 'acme', userEmail: '' }
const annSession = { user: { id: 'ann' }, organization_id: 'acme' }
const bobSession = { user: { id: 'bob' }, organization_id: 'acme' }
const OUT_OF_REACH = 'Kiroa could not be reached, so you were signed out. Is this computer online?'
const capture = vi.fn()
const logout = vi.fn(async () => {})
let main: ReturnType<typeof fakeDesktopBridge>

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  main = fakeDesktopBridge()
  window.__kiroaAnalyticsSink = { capture }
  for (const mock of [capture, logout, navigate]) mock.mockClear()
  // Without a text this clears the notice, which lives in a module-wide store and would outlast a
  // test.
  showSignInNotice()
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Moves the fake clock and lets pending promises settle inside act; pass(0) only does the latter.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))
const never = () => new Promise<never>(() => {})
const start = () => renderHook(() => useInitializeSession(logout))
const reported = () => capture.mock.calls.map(([name, { outcome, attempt_count }]) => [name, outcome, attempt_count])

describe('loading the session', () => {
  it('asks a failing backend again', async () => {
    main.apiFetch.mockResolvedValueOnce(answer(503, ''))
    const { result } = start()
    // The retry waits 1000 ms, so at 999 the hook still loads, and one more millisecond brings the
    // second request, hence the count of 2.
    await pass(999)
    expect(result.current.loading).toBe(true)
    await pass(1)
    expect(result.current).toEqual({ session: annSession, loading: false, error: null })
    expect(reported()).toEqual([['session_ready', 'fresh', 2]])
    expect(capture.mock.lastCall![1].duration_ms).toBe(1000)
  })

  // Each row gives the answer, the time until the load gives up, the requests made, the error and
  // the notice. A status of 500 is asked 1 + 3 times with 1000 ms between, which makes 4 requests
  // in 3000 ms. 401 and 403 are not asked again. Only the two rows where the backend gave no
  // answer expect a notice.
  it.each([
    ['the backend keeps failing', () => answer(500, ''), 3000, 4, 'Server error: 500'],
    ['the token is refused', () => answer(401, ''), 0, 1, 'Unauthorized'],
    ['the user has no access', () => answer(403, ''), 0, 1, 'Session fetch failed: 403 Text'],
    ['the backend is out of reach', () => answer(0, '{}', true), 0, 1, 'Network error', OUT_OF_REACH],
    ['the answer is empty', () => answer(200, 'null'), 0, 1, 'The backend named no user'],
    ['the answer names no organisation', () => answer(200, { user: { id: 'ann' } }), 0, 1, 'The backend named no user'],
    ['the backend never answers', never, 10_000, 1, 'Operation timed out after 10000ms', OUT_OF_REACH]
  ])('signs out when %s', async (_, respond, milliseconds, attempts, message, notice?: string) => {
    main.apiFetch.mockImplementation(async () => respond())
    const { result } = start()
    await pass(milliseconds)
    expect(result.current).toMatchObject({ session: null, loading: false, error: { message } })
    expect(reported()).toEqual([['session_ready', 'failed', attempts]])
    expect(logout).toHaveBeenCalledExactlyOnceWith({ atOnce: true })
    expect(navigate).toHaveBeenCalledExactlyOnceWith({ to: '/login' })
    expect(useSignInNotice.getState().text).toBe(notice)
  })

  it('leads to the sign-in page even when signing out fails', async () => {
    main.apiFetch.mockResolvedValue(answer(403, ''))
    logout.mockRejectedValueOnce(new Error('disk full'))
    const { result } = start()
    await pass(0)
    expect(result.current.loading).toBe(false)
    expect(navigate).toHaveBeenCalledExactlyOnceWith({ to: '/login' })
  })

  it.each([
    ['the backend is out of reach', () => answer(0, '{}', true), 0],
    ['the token is refused, perhaps by mistake', () => answer(401, ''), 0],
    ['the backend never answers', never, 10_000]
  ])('goes on with the record from before a reload in mid-recording when %s', async (_, respond, milliseconds) => {
    // The first mount is there to store Ann's record in sessionStorage: its load runs to the end
    // although the hook is gone. The second mount then fails and falls back on that record, since
    // a recording runs and the main process names the same user.
    main.signIn(ann)
    start().unmount()
    await pass(0)
    main.recording.getState.mockResolvedValue({ isRecording: true })
    main.apiFetch.mockImplementation(async () => respond())
    const { result } = start()
    await pass(milliseconds)
    expect(result.current).toEqual({ session: annSession, loading: false, error: null })
    expect(logout).not.toHaveBeenCalled()
  })

  it('signs out when that record is of another user', async () => {
    start().unmount()
    await pass(0)
    main.recording.getState.mockResolvedValue({ isRecording: true })
    main.apiFetch.mockResolvedValue(answer(0, '{}', true))
    // The stored record is Ann's, so its user id does not match Bob's and the running recording
    // does not save the session.
    main.signIn(bob)
    start()
    await pass(0)
    expect(logout).toHaveBeenCalledOnce()
  })
})

describe('a later sign-in', () => {
  it('takes the place of a load that still runs, whatever becomes of that', async () => {
    // Holds the first load open until refuse is called, after Bob's load has ended. Its 401 then
    // belongs to an outdated load and must not sign Bob out.
    let refuse = () => {}
    main.apiFetch.mockReturnValueOnce(new Promise((resolve) => (refuse = () => resolve(answer(401, '')))))
    const { result } = start()
    main.apiFetch.mockResolvedValue(answer(200, bobSession))
    await act(async () => main.signIn(bob))
    await act(async () => refuse())
    expect(result.current.session).toEqual(bobSession)
    expect(logout).not.toHaveBeenCalled()
  })

  it('of another user loads their record, of the same one keeps the page as it is', async () => {
    const { result } = start()
    await pass(0)
    // Both ids match the loaded record, so no second request goes out.
    main.signIn(ann)
    expect(main.apiFetch).toHaveBeenCalledOnce()
    main.apiFetch.mockResolvedValue(answer(200, bobSession))
    act(() => main.signIn(bob))
    // The old record goes at once, before the new one has arrived.
    expect(result.current.session).toBeNull()
    await pass(0)
    expect(result.current.session).toEqual(bobSession)
  })

  it('is not undone by a load of a page that is gone', async () => {
    main.apiFetch.mockResolvedValue(answer(401, ''))
    const { unmount } = start()
    // Unmounting outdates the running load, so its refusal is not even reported.
    unmount()
    await pass(0)
    expect([logout.mock.calls, navigate.mock.calls, reported()]).toEqual([[], [], []])
  })
})

it('leads back to the sign-in page when the session expires, unless somebody has signed in since', async () => {
  const { result } = start()
  await pass(0)
  act(() => main.expireSession())
  expect(result.current.session).toBeNull()
  await pass(0)
  expect(logout).toHaveBeenCalledExactlyOnceWith({ atOnce: true })
  expect(navigate).toHaveBeenCalledOnce()

  // Signing out now takes 100 ms, and Ann signs in meanwhile. Expiry has dropped the loaded
  // record, so even the same user is loaded anew, and that load keeps the slow sign-out from
  // navigating a second time.
  logout.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 100)))
  act(() => main.expireSession())
  await act(async () => main.signIn(ann))
  await pass(100)
  expect(navigate).toHaveBeenCalledOnce()
  expect(result.current.session).toEqual(annSession)
})

it('hands out no answer that was read for the last user', async () => {
  queryClient.setQueryData(['meeting', 'list'], 'of the last user')
  queryClient.setQueryData(['prompts'], 'of the last user')
  const read = vi.fn(async () => 'of the new user')
  // With refetchOnMount off, subscribing reads nothing, so the new value can only come from the
  // reset of the cache. The observed query is read anew, while the unobserved meeting list is
  // removed.
  const stop = new QueryObserver(queryClient, { queryKey: ['prompts'], queryFn: read, refetchOnMount: false }).subscribe(() => {})
  start()
  await pass(0)
  expect(queryClient.getQueryData(['meeting', 'list'])).toBeUndefined()
  expect(queryClient.getQueryData(['prompts'])).toBe('of the new user')
  stop()
})
