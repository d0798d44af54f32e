/*
 * Mounts the whole flow in a router whose history lives in memory, and judges each run by the
 * heading of the page it ends on. The fake bridge reports Windows and granted permissions, so the
 * permissions step passes by itself and the text step is left out. That leaves the video question
 * as the one thing that can hold the user up. Each test sets the flag or the answer of the main
 * process before it calls open().
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '#packages/ui/index.ts'
import { OnboardingFlow } from './onboarding-flow.tsx'

let isVideoOn: boolean
// The variable is read when the hook is called, not when the mock is set up, so a test can change
// it before rendering. Flags without "video" in their value come out false.
vi.mock('../../base/feature-flags/use-feature-flag.ts', () => ({ useFeatureFlag: (flag: string) => isVideoOn && flag.includes('video') }))
const isAvailable = vi.fn(async () => true)
let callLoaded: Promise<void> | undefined

beforeEach(() => {
  localStorage.clear()
  isVideoOn = true
  const status = { microphone: 'granted', screenRecording: 'granted', screenCapture: 'granted' }
  vi.stubGlobal('desktopBridge', {
    platform: 'win32',
    preferences: { getNotificationPreferences: async () => ({}), setNotificationPreferences: async (change: object) => change },
    settings: { getPermissionsStatus: async () => status, onSpeakerIdentificationStatusChanged: () => () => {} },
    meetingMediaPoc: { setFeatureEnabled: async () => {}, isAvailable }
  })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

function open() {
  const rootRoute = createRootRoute()
  const pages = { '/onboarding': OnboardingFlow, '/events': () => <h1>Home</h1>, '/conversations': () => <h1>Call</h1> }
  // Holds back the call page for as long as callLoaded is pending: the history already names the
  // new address while its page isn't there yet. Other paths get false, which delays nothing.
  const loader = ({ location }: { location: { pathname: string } }) => location.pathname === '/conversations' && callLoaded
  const routes = Object.entries(pages).map(([path, component]) => createRoute({ getParentRoute: () => rootRoute, path, component, loader }))
  const history = createMemoryHistory({ initialEntries: ['/onboarding'] })
  const router = createRouter({ routeTree: rootRoute.addChildren(routes), history })
  render(
    <QueryClientProvider client={new QueryClient()}>
      <TooltipProvider>
        <RouterProvider router={router as never} />
      </TooltipProvider>
    </QueryClientProvider>
  )
  return router
}

it('asks about meeting video once, where there is video', async () => {
  open()
  await userEvent.click(await screen.findByRole('button', { name: 'Continue' }))
  expect(await screen.findByRole('heading', { name: 'Home' })).toBeDefined()
  // Unmounts the first run but leaves local storage alone, so the second run finds the mark that
  // the answer left.
  cleanup()
  open()
  expect(await screen.findByRole('heading', { name: 'Home' })).toBeDefined()
  expect(isAvailable).toHaveBeenCalledOnce()
})

it.each([
  { why: 'the feature is off', prepare: () => void (isVideoOn = false) },
  { why: 'the main process has none', prepare: () => void isAvailable.mockRejectedValueOnce(new Error('not available')) }
])('goes home at once when $why', async ({ prepare }) => {
  prepare()
  open()
  await waitFor(() => expect(screen.getByRole('heading').textContent).toBe('Home'))
})

it('takes nobody home who is on the way to the page of a call', async () => {
  let arrive = () => {}
  callLoaded = new Promise((resolve) => (arrive = resolve))
  isAvailable.mockImplementationOnce(async () => {
    // The router declared below exists by then, because the flow awaits setFeatureEnabled before
    // it asks isAvailable.
    void router.navigate({ to: '/conversations' })
    return false
  })
  const router = open()
  await waitFor(() => expect(isAvailable).toHaveBeenCalled())
  // Gives a mistaken trip to the home page time to happen while the call page is still held back.
  await new Promise((resolve) => setTimeout(resolve, 50))
  arrive()
  await waitFor(() => expect(screen.getByRole('heading').textContent).toBe('Call'))
})
