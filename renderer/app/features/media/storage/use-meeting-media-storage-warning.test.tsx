/*
 * Lets two captures end on an ever fuller disk and follows the warning from its first text to the
 * click that opens the settings. No limit is set, so the default of 5 GB applies: 4 GB is just
 * enough for the warning, and 5.5 GB is over.
 */
import { act, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import type { MeetingMediaEvent } from '#shared/media/capture.ts'
import { signal } from '../../../base/testing/fake-desktop-bridge.ts'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useMeetingMediaStorageWarning } from './use-meeting-media-storage-warning.ts'

const navigate = vi.fn(async (_to: object) => {})
// Vitest hoists this mock above the imports. That works because `navigate` is read only when the
// hook is called.
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => navigate }))
vi.mock('../use-meeting-media-poc-availability.ts', () => ({ useMeetingMediaPocAvailability: () => true }))

function Warning() {
  useMeetingMediaStorageWarning()
  return null
}

it('has one warning for a disk that fills, which leads to the settings', async () => {
  const events = signal<[MeetingMediaEvent]>()
  const getStorageUsage = vi.fn()
  vi.stubGlobal('desktopBridge', { meetingMediaPoc: { onEvent: events.subscribe, getStorageUsage } })
  renderSignedIn(<Warning />)
  function stopAt(usedBytes: number): void {
    // The usage has to be in place before the event, which sets off the fetch.
    getStorageUsage.mockResolvedValue({ usedBytes, recordings: [] })
    act(() => events.send({ type: 'stopped' } as MeetingMediaEvent))
  }

  stopAt(4e9)
  await screen.findByText('Meeting video storage is almost full')
  stopAt(5.5e9)
  await screen.findByText('5.5 GB of 5 GB used on this device.')
  // `getByText` throws on two matches, so this passes only when the second warning has taken the
  // place of the first.
  await waitFor(() => expect(screen.getByText(/^Meeting video/).textContent).toBe('Meeting videos are over your storage limit'))
  await userEvent.click(screen.getByRole('button', { name: 'Free up space' }))
  expect(navigate).toHaveBeenCalledWith(expect.objectContaining({ to: '/settings/recording', hash: 'meetingVideoStorage' }))
})
