/*
 * Tests the app as a whole, from the address it starts at to the page it ends up on, with the real
 * router and most pages replaced by plain texts. The cases cover redirects, changes of session, an
 * interrupted setup, the route reports and a page that throws. open has to come first in each
 * test, as it loads the modules afresh and sets the router that shownAddress reads.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ann, answer, fakeDesktopBridge } from '../../base/testing/fake-desktop-bridge.ts'
import { SETUP_RESUME_KEY } from '../../features/texts/setup-markers.ts'

/**
 * vi.mock is moved above the other statements, so a function that its factory uses has to be made
 * with vi.hoisted. The last test swaps the implementation for one that throws.
 */
const drawMeeting = vi.hoisted(() => vi.fn(() => 'A meeting'))
vi.mock('../../features/meetings/page/meeting-detail-route.tsx', () => ({ MeetingDetailRoute: drawMeeting }))
// Where the tests lead counts, not what is there.
vi.mock('../../features/onboarding/onboarding-flow.tsx', () => ({ OnboardingFlow: () => 'Questions' }))
vi.mock('../../features/home/upcoming-events-page.tsx', () => ({ UpcomingEventsPage: () => 'Home' }))
vi.mock('../../features/settings/pages/settings-general-page.tsx', () => ({ SettingsGeneralPage: () => 'Settings' }))
vi.mock('../../features/settings/pages/settings-recording-page.tsx', () => ({ SettingsRecordingPage: () => 'Settings' }))
vi.mock('../../features/texts/prompts/sync-chat-prompt-toasts.tsx', () => ({ SyncChatPromptToasts: () => null }))
// Leaves one main element around the page, by which the last test tells whether the frame was
// kept.
vi.mock('../frame/layout.tsx', () => ({ Layout: ({ children }: { children: React.ReactNode }) => <main>{children}</main> }))

// The first page takes a while to load where other tests keep the machine busy.
const eventually = (check: () => void) => vi.waitFor(check, { timeout: 30_000 })

const capture = vi.fn()
let main: ReturnType<typeof fakeDesktopBridge>
let router: typeof import('../routes/router.ts').router

beforeEach(() => {
  main = fakeDesktopBridge()
  window.__kiroaAnalyticsSink = { capture }
  capture.mockClear()
})
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/** Loads the page anew, as its modules know of one page only. */
async function open(path: string, { signedIn }: { signedIn: boolean }) {
  // Set before the modules load, so that the new router finds this address when it starts.
  window.location.hash = path
  vi.resetModules()
  const { App } = await import('./app.tsx')
  // Imported after the reset, this is the same router that App uses. A plain import at the top of
  // the file would hold another instance, which never moves.
  router = (await import('../routes/router.ts')).router
  main.auth.isAuthenticated.mockResolvedValue(signedIn)
  main.auth.getSession.mockResolvedValue(signedIn ? ann : null)
  render(<App />)
}

/** The address of the page on screen, once there is nothing left to wait for. */
const shownAddress = () => (router.state.status === 'idle' ? router.state.resolvedLocation?.href : undefined)

describe('the start', () => {
  // Each row gives the starting address, whether somebody is signed in, and the address at the
  // end. For example, an unknown address leads a signed-in user to /events, and /settings goes on
  // to /settings/general.
  it.each([
    ['/', false, '/login'],
    ['/events', false, '/login'],
    ['/', true, '/onboarding'],
    ['/login', true, '/onboarding'],
    ['/no/such/page', true, '/events'],
    ['/meetings/', true, '/events'],
    ['/settings', true, '/settings/general'],
    ['/settings/', true, '/settings/general'],
    ['/settings/meetings', true, '/settings/recording']
  ])('at %s, signed in %s, leads to %s', async (path, signedIn, target) => {
    await open(path, { signedIn })
    await eventually(() => expect(shownAddress()).toBe(target))
  })
})

it('leads in after a sign-in and out when the session expires', async () => {
  await open('/', { signedIn: false })
  await eventually(() => expect(shownAddress()).toBe('/login'))
  act(() => main.failSignIn('This sign-in has expired.'))
  expect(screen.getByRole('alert').textContent).toContain('This sign-in has expired.')
  act(() => main.signIn(ann))
  await eventually(() => expect(shownAddress()).toBe('/onboarding'))
  // The link in the browser, pressed once more.
  act(() => main.failSignIn('Authentication security validation failed'))
  // The failure just before this came while ann was signed in, so its alert must not turn up on
  // the sign-in page that the expiry leads to.
  act(() => main.expireSession())
  await eventually(() => expect(shownAddress()).toBe('/login'))
  expect(screen.queryByRole('alert')).toBeNull()
})

it('goes on with a setup that a restart interrupted, once', async () => {
  localStorage.setItem(SETUP_RESUME_KEY, 'true')
  await open('/', { signedIn: true })
  await eventually(() => expect(shownAddress()).toBe('/settings/imessage'))
  // The marker has to go once it has been followed, or the next start would lead to the setup
  // again.
  await eventually(() => expect(localStorage.getItem(SETUP_RESUME_KEY)).toBeNull())
})

it('leaves nobody on the sign-in page whose failed sign-out left them signed in', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  // The 403 leads to the sign-in page, while the rejected logout below leaves the session
  // standing.
  main.apiFetch.mockResolvedValueOnce(answer(403, ''))
  main.auth.logout.mockRejectedValue(new Error('disk full'))
  await open('/events', { signedIn: true })
  await eventually(() => expect(shownAddress()).toBe('/login'))
  // The copy matters: isAuthenticated stays true, so only a new session object makes the effect in
  // AppWithRouter run again. It then finds a signed-in user at /login and leads on.
  act(() => main.signIn({ ...ann }))
  await eventually(() => expect(shownAddress()).toBe('/onboarding'))
})

it('reports each page by its route, and how long a new route took', async () => {
  await open('/events', { signedIn: true })
  await eventually(() => expect(shownAddress()).toBe('/events'))
  // Both meetings share one route. The first reports route_interactive and route_viewed, the
  // second only route_viewed, as its route is no longer new. The path in a report is the pattern
  // too, so the ids a and b do not appear.
  for (const meetingId of ['a', 'b']) {
    await act(() => router.navigate({ to: '/meetings/$meetingId', params: { meetingId } }))
  }
  const events = capture.mock.calls
    .filter(([name]) => String(name).startsWith('route'))
    .map(([name, { route, path }]) => [name, route, path])
  expect(events).toEqual([
    ['route_interactive', '/events', '/events'],
    ['route_viewed', '/events', '/events'],
    ['route_interactive', '/meetings/$meetingId', '/meetings/$meetingId'],
    ['route_viewed', '/meetings/$meetingId', '/meetings/$meetingId'],
    ['route_viewed', '/meetings/$meetingId', '/meetings/$meetingId']
  ])
})

it('keeps the window around a page that cannot be drawn, and draws the next one', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  await open('/events', { signedIn: true })
  await eventually(() => expect(shownAddress()).toBe('/events'))
  // Throws on every call rather than once, because React may try a failed render again before it
  // turns to the error boundary.
  drawMeeting.mockImplementation(() => {
    throw new Error('no title')
  })
  const frame = await screen.findByRole('main', {}, { timeout: 30_000 })
  await act(() => router.navigate({ to: '/meetings/$meetingId', params: { meetingId: 'a' } }))
  expect(frame.textContent).toContain('Something went wrong.')
  await act(() => router.navigate({ to: '/events' }))
  // toBe compares the element itself, so a frame that was taken down and built anew would fail
  // here even with the same content.
  expect(screen.getByRole('main')).toBe(frame)
  expect(frame.textContent).not.toContain('Something went wrong.')
})
