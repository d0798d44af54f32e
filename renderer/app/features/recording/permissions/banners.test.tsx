/*
 * Renders the two recording banners against the real recording store and a fake bridge. The first
 * test takes the permissions banner through the states of a microphone, first by focusing the
 * window and at last by waiting for the poll. The second switches the silence banner on and off
 * through the store.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { PermissionsBanner } from './permissions-banner.tsx'
import { RecordingQuietBanner } from './recording-quiet-banner.tsx'

/**
 * Taken once for its actions. The values in it are those of this moment, so a later state has to
 * be read through getState() again.
 */
const recording = useRecordingStore.getState()

afterEach(() => {
  cleanup()
  recording.reset()
})

// The wait for the poll may take 10 seconds by itself, so the test needs more time than the usual
// limit.
it('leads to the settings, and goes when there is a microphone to use', { timeout: 20_000 }, async () => {
  // The fake bridge reads this variable at each query, so a new value is seen at the next one.
  let microphone = 'denied'
  const machine = vi.spyOn(navigator, 'platform', 'get').mockReturnValue('Win32')
  const openExternal = vi.fn(async () => {})
  vi.stubGlobal('desktopBridge', { platform: 'win32', openExternal, settings: { getPermissionsStatus: async () => ({ microphone }) } })
  const comeBackWith = (state: string) => {
    microphone = state
    // The focus event stands for the user's return from the settings and has the status queried
    // again.
    fireEvent(window, new Event('focus'))
  }
  render(
    <QueryClientProvider client={queryClient}>
      <PermissionsBanner />
    </QueryClientProvider>
  )
  // The microphone is denied already, but the banner keeps still until the store says that a
  // recording lacked permission.
  expect(screen.queryByRole('alert')).toBeNull()

  act(() => recording.setPermissionsMissing())
  fireEvent.click(await screen.findByRole('button', { name: 'Open privacy settings' }))
  expect(openExternal).toHaveBeenCalledWith('ms-settings:privacy-microphone')
  // 'unknown' does not count as known to be missing, so there is a hint in place of the button.
  comeBackWith('unknown')
  await screen.findByText('Please check your system settings to grant the required permissions.')
  comeBackWith('denied')
  await screen.findByRole('button', { name: 'Open privacy settings' })
  // Linux has no such settings page.
  machine.mockReturnValue('Linux x86_64')
  comeBackWith('restricted')
  await screen.findByText('Please check your system settings to grant the required permissions.')
  comeBackWith('unavailable')
  await waitFor(() => expect(screen.queryByRole('alert')).toBeNull())
  // A microphone is plugged in, and the window keeps the focus.
  microphone = 'granted'
  await waitFor(() => expect(useRecordingStore.getState().permissionsGranted).toBe(true), { timeout: 10_000 })
  expect(screen.queryByRole('alert')).toBeNull()
})

it('warns of silence only while the recording runs', () => {
  render(<RecordingQuietBanner />)
  act(() => recording.setRecordingStarted('w', 0, 'm', 'adhoc'))
  expect(screen.queryByRole('alert')).toBeNull()
  act(() => recording.setTranscriptQuiet('w', true))
  screen.getByText('No speech detected for 60 seconds')
  // The quiet flag is not taken back by this test; the end of the live recording has to suffice.
  act(() => recording.setProcessingStarted())
  expect(screen.queryByRole('alert')).toBeNull()
})
