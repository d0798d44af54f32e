/*
 * Tests useAuth together with the real finishWork and performAuthReset: the check at the start,
 * the order of a sign-out, and what happens when a step hangs, fails or is overtaken by another
 * sign-in or an expiry. The desktop bridge is a fake, the recording and note features are mocked,
 * and the clock moves only through pass. Tests of the sign-out begin with startSignedIn and then
 * change a mock to set up their case.
 */
import { act, cleanup, render, renderHook, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Toaster } from '#packages/ui/index.ts'
import { handOverUnsentEdits } from '../../features/notes/room/open-connections.ts'
import { flushAllLocalNoteDraftSaves } from '../../features/notes/drafts/draft-registry.ts'
import { finishRecording } from '../../features/recording/ending/finish-recording.ts'
import { ann, fakeDesktopBridge } from '../../base/testing/fake-desktop-bridge.ts'
import { useAuth } from '../../base/session/use-auth.ts'
import { performAuthReset } from './auth-reset.ts'
import { finishWork } from './finish-work.ts'

vi.mock('../../features/recording/ending/finish-recording.ts', () => ({ finishRecording: vi.fn() }))
vi.mock('../../features/notes/drafts/draft-registry.ts', () => ({ flushAllLocalNoteDraftSaves: vi.fn(), evictAllLocalNoteDrafts: vi.fn() }))
vi.mock('../../features/notes/room/open-connections.ts', () => ({ handOverUnsentEdits: vi.fn() }))
// One step of performAuthReset is made to throw, so that a sign-out here also shows that the steps
// after it still run.
vi.mock('../../features/notes/documents/document-sessions.ts', () => ({
  evictAllCollaborativeDocumentSessions: vi.fn(() => {
    throw new Error('closed already')
  })
}))

const bob = { token: 'bob’s token', userId: 'bob', orgId: 'acme', userEmail: '' }
const events: unknown[] = []
let main: ReturnType<typeof fakeDesktopBridge>

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  main = fakeDesktopBridge()
  events.length = 0
  // Keeps just the name and the reason of an event, so that the whole list can be compared with
  // toEqual.
  window.__kiroaAnalyticsSink = { capture: (name, { reason }) => events.push([name, reason]) }
  // Drops what an earlier test set up. By default the recording ends at once and both kinds of
  // note edits count as saved.
  vi.mocked(finishRecording).mockReset().mockResolvedValue()
  vi.mocked(flushAllLocalNoteDraftSaves).mockReset().mockResolvedValue(true)
  vi.mocked(handOverUnsentEdits).mockReset().mockResolvedValue(true)
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

/**
 * Moves the fake clock and lets promises settle, within act so that React applies the updates.
 * pass(0) lets answers arrive that are already there.
 */
const pass = (milliseconds: number) => act(() => vi.advanceTimersByTimeAsync(milliseconds))
/**
 * Stands for a call that hangs, so that only a time limit can end the wait for it.
 */
const never = () => new Promise<never>(() => {})

async function startSignedIn() {
  main.auth.isAuthenticated.mockResolvedValue(true)
  main.auth.getSession.mockResolvedValue(ann)
  const hook = renderHook(() => useAuth({ finishWork, performAuthReset }))
  await pass(0)
  expect(hook.result.current).toMatchObject({ isAuthenticated: true, isLoading: false, session: ann })
  return hook
}

it('asks again when the main process is slow', async () => {
  main.auth.isAuthenticated.mockImplementationOnce(never).mockResolvedValue(true)
  main.auth.getSession.mockResolvedValue(ann)
  const { result } = renderHook(() => useAuth({ finishWork, performAuthReset }))
  // Only the first call hangs. At 5400 ms the hook is still waiting and at 5500 ms it has the
  // second call's answer, so the limit and any pause before the retry must end between the two.
  await pass(5400)
  expect(result.current.isLoading).toBe(true)
  await pass(100)
  expect(result.current).toMatchObject({ isAuthenticated: true, isLoading: false, session: ann })
})

it('takes the user for signed out after three failures', async () => {
  main.auth.isAuthenticated.mockRejectedValue(new Error('no'))
  const { result } = renderHook(() => useAuth({ finishWork, performAuthReset }))
  await pass(1000)
  expect(result.current).toMatchObject({ isAuthenticated: false, isLoading: false })
  expect(console.error).toHaveBeenCalledTimes(3)
})

it('keeps a sign-in that came while the check was running', async () => {
  let finishCheck = (_isAuthenticated: boolean) => {}
  main.auth.isAuthenticated.mockReturnValue(new Promise((resolve) => (finishCheck = resolve)))
  const { result } = renderHook(() => useAuth({ finishWork, performAuthReset }))
  await act(async () => main.signIn(ann))
  expect(result.current).toMatchObject({ isAuthenticated: true, isLoading: true })
  // The late false answers a question asked before the sign-in. It may end the loading, but must
  // not sign the new user out.
  await act(async () => finishCheck(false))
  expect(result.current).toMatchObject({ isAuthenticated: true, isLoading: false, session: ann })
})

it('ends what is under way before it signs out, and forgets the user whatever fails on the way', async () => {
  const { result } = await startSignedIn()
  localStorage.setItem('kiroa-desktop.onboarding-completed', 'true')
  const order: string[] = []
  vi.mocked(finishRecording).mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 75_000))
    order.push('recording')
  })
  // push returns the new length, so the comparison gives true, which finishWork takes as saved.
  vi.mocked(flushAllLocalNoteDraftSaves).mockImplementation(async () => order.push('drafts') > 0)
  vi.mocked(handOverUnsentEdits).mockImplementation(async () => order.push('notes') > 0)
  main.auth.logout.mockImplementation(async () => void order.push('session'))

  // Not awaited, because the sign-out can only go on once the clock moves further down.
  void result.current.logout()
  // One millisecond before the recording ends, nothing else may have begun. The next one lets the
  // notes, the main process and the reset follow.
  await pass(74_999)
  expect([order, result.current.isAuthenticated]).toEqual([[], true])
  await pass(1)
  expect(order).toEqual(['recording', 'drafts', 'notes', 'session'])
  expect(result.current).toMatchObject({ isAuthenticated: false, session: null })
  expect(localStorage.getItem('kiroa-desktop.onboarding-completed')).toBeNull()
  expect(events).toEqual([['session_reset_completed', 'logout']])
})

it('waits for nothing longer than a while', async () => {
  const { result } = await startSignedIn()
  vi.mocked(finishRecording).mockImplementation(never)
  vi.mocked(flushAllLocalNoteDraftSaves).mockImplementation(never)
  void result.current.logout()
  // The time has to cover both waits in turn, RECORDING_END_LIMIT_MS for the recording and 5000 ms
  // for the drafts. Drafts that time out give undefined rather than false, so finishWork has no
  // warning that would hold up the sign-out.
  await pass(85_000)
  expect(result.current.isAuthenticated).toBe(false)
})

it('leaves the user signed in when note edits would be lost, until they choose to leave all the same', async () => {
  const { result } = await startSignedIn()
  render(<Toaster />)
  // The drafts are still saved, but one false from the open notes is enough for finishWork to
  // answer with its sentence.
  vi.mocked(handOverUnsentEdits).mockResolvedValue(false)
  await act(() => result.current.logout())
  await pass(100)
  expect(result.current.isAuthenticated).toBe(true)
  act(() => screen.getByText('Log out anyway').click())
  for (let step = 0; step < 5; step++) await pass(200)
  expect([result.current.isAuthenticated, screen.queryByText('Log out anyway')]).toEqual([false, null])
})

it('leaves the user signed in when the main process cannot sign out', async () => {
  const { result } = await startSignedIn()
  main.auth.logout.mockRejectedValue(new Error('disk full'))
  await act(() => expect(result.current.logout()).rejects.toThrow('disk full'))
  expect(result.current).toMatchObject({ isAuthenticated: true, session: ann })
  // performAuthReset reports even when some of its steps fail, so no event means that it was not
  // run.
  expect(events).toEqual([])
})

it('leaves alone whoever signs in while another is being signed out', async () => {
  const { result } = await startSignedIn()
  vi.mocked(finishRecording).mockReturnValue(new Promise((resolve) => setTimeout(resolve, 1000)))
  void result.current.logout()
  await act(async () => main.signIn(bob))
  // The recording has ended now, but bob is signed in, so the sign-out that ann began must not go
  // on to the main process.
  await pass(1000)
  expect(main.auth.logout).not.toHaveBeenCalled()
  expect(result.current).toMatchObject({ isAuthenticated: true, session: bob })
})

it('forgets the user at once when the session has expired', async () => {
  const { result, unmount } = await startSignedIn()
  vi.mocked(finishRecording).mockImplementation(never)
  void result.current.logout()
  act(() => main.expireSession())
  expect(result.current).toMatchObject({ isAuthenticated: false, session: null })
  expect(events).toEqual([['session_reset_completed', 'session_expired']])
  // What the user began before that is over, too.
  await pass(85_000)
  // After 85 seconds the wait for the recording has run out, and the abandoned sign-out must still
  // not reach the main process.
  expect(main.auth.logout).not.toHaveBeenCalled()

  // finishRecording still hangs and the clock stands still, so this can only end because atOnce
  // does not wait for the work.
  await act(() => result.current.logout({ atOnce: true }))
  expect(events.at(-1)).toEqual(['session_reset_completed', 'logout'])
  unmount()
  expect(main.listenerCount()).toBe(0)
})
