/*
 * Puts the video question through its answers: yes, no, a yes that waits for a restart, and a
 * permission that was there before. Each test sets what the system and the stored preference say,
 * presses buttons and then compares three records: the preference sent to the main process, the
 * choice in local storage and the outcome reported to analytics. The mocks succeed by default, and
 * a test makes a single call fail or hang where it needs that.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY } from './onboarding-flags.ts'
import { ScreenVideoConsentOnboardingModal } from './screen-video-consent-onboarding-modal.tsx'

/**
 * The renderer's own copy of the choice, checked beside the preference that goes to the main
 * process.
 */
const CHOICE_KEY = 'kiroa-desktop-meeting-media-capture-enabled'
const setNotificationPreferences = vi.fn(async (change: object) => change)
const requestScreenCapturePermission = vi.fn(async () => {})
let outcomes: unknown[]
/**
 * This and the next variable are read on each call of the bridge, so a test may still set them
 * before open().
 */
let screenCapture: string
let meetingVideoRecording: boolean

beforeEach(() => {
  localStorage.clear()
  outcomes = []
  screenCapture = 'denied'
  meetingVideoRecording = true
  // Forgets the calls of the test before; the default implementations stay in place.
  vi.clearAllMocks()
  vi.stubGlobal('desktopBridge', {
    platform: 'darwin',
    preferences: { getNotificationPreferences: async () => ({ meetingVideoRecording }), setNotificationPreferences },
    settings: { getPermissionsStatus: async () => ({ screenCapture }), requestScreenCapturePermission }
  })
  window.__kiroaAnalyticsSink = {
    capture(name, { outcome }) {
      // Keeps the outcome of the closing event only, so the list has one entry for a step that was
      // left once.
      if (name.endsWith('_completed')) outcomes.push(outcome)
    }
  }
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  delete window.__kiroaAnalyticsSink
})

function open() {
  const onComplete = vi.fn()
  render(
    <QueryClientProvider client={new QueryClient()}>
      <ScreenVideoConsentOnboardingModal onComplete={onComplete} />
    </QueryClientProvider>
  )
  return onComplete
}
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))

it('keeps a no where the main process reads it, and asks again while it cannot be kept', async () => {
  const onComplete = open()
  // A click on a disabled button would do nothing, so the test waits until the card takes input.
  await waitFor(() => expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Enable screen recording' }).disabled).toBe(false))
  // Only the first save fails. The second press falls back to the default mock and succeeds.
  setNotificationPreferences.mockRejectedValueOnce(new Error('disk full'))
  await press('Continue without video')
  expect(await screen.findByText('Unable to save the video recording preference on this device.')).toBeDefined()
  expect(onComplete).not.toHaveBeenCalled()
  // Without a saved answer the question must not count as answered, or the next start would pass
  // it over.
  expect(localStorage.getItem(SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY)).toBeNull()

  await press('Continue without video')
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
  expect(setNotificationPreferences).toHaveBeenLastCalledWith({ meetingVideoRecording: false })
  expect([localStorage.getItem(CHOICE_KEY), localStorage.getItem(SCREEN_VIDEO_CONSENT_ONBOARDING_SEEN_KEY)]).toEqual(['false', 'true'])
  expect(outcomes).toEqual(['skipped'])
})

it('lets the user go on without video while the system is still being asked', async () => {
  const onComplete = open()
  // This promise never settles, as when the system dialog is left open. "Continue without video"
  // has to work regardless, and the no must be what is kept.
  requestScreenCapturePermission.mockReturnValueOnce(new Promise(() => {}))
  await press('Enable screen recording')
  await press('Continue without video')
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
  expect(localStorage.getItem(CHOICE_KEY)).toBe('false')
})

it('lets the user go on while the system still waits for a restart', async () => {
  const onComplete = open()
  requestScreenCapturePermission.mockRejectedValueOnce(new Error('no settings'))
  await press('Enable screen recording')
  expect(await screen.findByText(/could not be opened/)).toBeDefined()
  // A request that failed leaves no yes behind.
  expect(localStorage.getItem(CHOICE_KEY)).toBe('false')

  // This time the request succeeds, but the status still reads denied. The card therefore asks for
  // a restart and offers "Continue".
  await press('Enable screen recording')
  expect(await screen.findByText('After allowing access, quit and reopen Kiroa to finish.')).toBeDefined()
  await press('Continue')
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
  expect(setNotificationPreferences).toHaveBeenLastCalledWith({ meetingVideoRecording: true })
  // The wish is saved as true although access isn't there yet, hence "deferred" and not "granted".
  expect(outcomes).toEqual(['deferred'])
})

it('does not take going on for a yes where the system needs no asking', async () => {
  screenCapture = 'granted'
  const onComplete = open()
  await press('Continue')
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
  // Nothing is written in either place: the permission was there before, and pressing "Continue"
  // expresses no choice about video.
  expect([setNotificationPreferences.mock.calls, localStorage.getItem(CHOICE_KEY), outcomes]).toEqual([[], null, ['granted']])
})

it('shows a no that was given elsewhere, and lifts it only when told to', async () => {
  screenCapture = 'granted'
  // The system allows recording but the user's preference says no. The card must go by the
  // preference and show neither "Enabled" nor "Continue".
  meetingVideoRecording = false
  open()
  await waitFor(() => expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Enable screen recording' }).disabled).toBe(false))
  expect([screen.queryByRole('button', { name: 'Continue' }), screen.queryByText('Enabled')]).toEqual([null, null])
  await press('Enable screen recording')
  await press('Continue')
  // The two presses together save the yes once.
  await waitFor(() => expect(setNotificationPreferences).toHaveBeenCalledExactlyOnceWith({ meetingVideoRecording: true }))
})
