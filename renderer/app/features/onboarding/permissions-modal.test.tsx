/*
 * Checks when the permissions step shows, what lets the user past it and which analytics events it
 * sends. The fake bridge keeps the permissions in a variable: a request changes it, and the next
 * status query reads the change, as with a real system. Events are collected as short strings, so
 * a test can compare the whole sequence at once.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '#packages/ui/index.ts'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { FORCE_ONBOARDING_KEY, ONBOARDING_COMPLETED_KEY } from './onboarding-flags.ts'
import { PermissionsModal } from './permissions-modal.tsx'

/**
 * The starting point of the tests: nothing is left to ask for. Tests spread it and override single
 * fields.
 */
const granted: PermissionsStatus = {
  microphone: 'granted',
  screenRecording: 'granted',
  screenCapture: 'granted',
  accessibility: 'unknown',
  systemAudioDetail: 'legacy-granted'
}

let status: PermissionsStatus
let events: string[]

beforeEach(() => {
  status = granted
  events = []
  localStorage.clear()
  sessionStorage.clear()
  // Makes a request that grants what it is given. It puts a new object in place of the old one, so
  // the shared constant above stays as it is.
  const give = (change: Partial<PermissionsStatus>) => vi.fn(async () => (status = { ...status, ...change }))
  vi.stubGlobal('desktopBridge', {
    platform: 'win32',
    preferences: { getNotificationPreferences: async () => ({}) },
    settings: {
      // Reads the variable at the time of the call, so that a refetch after a request sees the new
      // status.
      getPermissionsStatus: async () => status,
      requestMicrophonePermission: give({ microphone: 'granted' }),
      requestScreenRecordingPermission: give({ screenRecording: 'granted' }),
      onSpeakerIdentificationStatusChanged: () => () => {}
    }
  })
  window.__kiroaAnalyticsSink = {
    // Joins name, step and outcome and drops what is absent: onboarding_step_completed for the
    // microphone with outcome granted becomes "step_completed microphone granted", and
    // onboarding_completed becomes plain "completed".
    capture: (name, { step, outcome }) => void events.push([name.replace('onboarding_', ''), step, outcome].filter(Boolean).join(' '))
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
    <QueryClientProvider client={new QueryClient({ defaultOptions: { queries: { retry: false } } })}>
      <TooltipProvider>
        <PermissionsModal onComplete={onComplete} />
      </TooltipProvider>
    </QueryClientProvider>
  )
  return onComplete
}

it('leads from the missing permissions to "Continue", and reports each step once', async () => {
  status = { ...granted, microphone: 'denied', screenRecording: 'not-determined' }
  const onComplete = open()
  const proceed = await screen.findByRole<HTMLButtonElement>('button', { name: 'Continue' })
  expect(proceed.disabled).toBe(true)

  await userEvent.click(screen.getByRole('button', { name: 'Enable microphone' }))
  // One mark, not two: the microphone is on, system audio still waits.
  expect(await screen.findAllByText('Enabled')).toHaveLength(1)
  await userEvent.click(screen.getByRole('button', { name: 'Enable system audio' }))
  await waitFor(() => expect(proceed.disabled).toBe(false))
  // Having everything granted isn't enough to leave once the card shows; it takes the press on
  // "Continue".
  expect(onComplete).not.toHaveBeenCalled()
  // The second click of the pair must neither call onComplete nor report "completed" again.
  await userEvent.dblClick(proceed)

  expect(onComplete).toHaveBeenCalledOnce()
  expect(localStorage.getItem(ONBOARDING_COMPLETED_KEY)).toBe('true')
  expect(events).toEqual([
    'step_viewed microphone',
    'step_viewed screen_recording',
    'step_action_clicked microphone',
    'step_completed microphone granted',
    'step_action_clicked screen_recording',
    'step_completed screen_recording granted',
    'completed'
  ])
})

// The first case has no mark and needs none, as nothing is missing. In the second the mark alone
// decides, although the microphone is denied.
it.each([
  { when: 'everything is granted already', now: granted },
  {
    when: 'it was completed before, even if a permission has gone since',
    now: { ...granted, microphone: 'denied' as const },
    completed: 'true'
  }
])('is passed over without a word when $when', async ({ now, completed }) => {
  status = now
  if (completed) localStorage.setItem(ONBOARDING_COMPLETED_KEY, completed)
  const onComplete = open()
  await waitFor(() => expect(onComplete).toHaveBeenCalledOnce())
  expect(screen.queryByRole('heading')).toBeNull()
  expect(events).toEqual([])
  // Being passed over writes no mark of its own: without one before, there is none after.
  expect(localStorage.getItem(ONBOARDING_COMPLETED_KEY)).toBe(completed ?? null)
})

it('shows in a replay whatever is granted, and reports nothing of it', async () => {
  sessionStorage.setItem(FORCE_ONBOARDING_KEY, 'true')
  const onComplete = open()
  await userEvent.click(await screen.findByRole('button', { name: 'Continue' }))
  expect(onComplete).toHaveBeenCalledOnce()
  expect(events).toEqual([])
  // The request for a replay is used up by "Continue", so it holds for one run.
  expect(sessionStorage.getItem(FORCE_ONBOARDING_KEY)).toBeNull()
})

it('asks for nothing that the computer cannot do', async () => {
  // System audio is reported as unavailable while its permission is still undecided. Its row then
  // only informs, and "Continue" waits for the microphone alone.
  status = { ...granted, microphone: 'denied', screenRecording: 'not-determined', systemAudioDetail: 'unavailable' }
  open()
  expect(await screen.findByText('Not available on this device')).toBeDefined()
  await userEvent.click(screen.getByRole('button', { name: 'Enable microphone' }))
  await waitFor(() => expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Continue' }).disabled).toBe(false))
})
