/*
 * Drives the whole settings section against a fake desktop bridge, from the switch to the storage
 * dialog. The recordings variable plays the main process's disk: the fake usage reads it, the fake
 * delete shrinks it, and a test may add to it and then send an event. Each test fills it before it
 * calls open, because the page asks for the usage as it renders.
 */
import { act, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
import type { MeetingMediaEvent } from '#shared/media/capture.ts'
import type { StoredRecording } from '#shared/media/meeting-recording.ts'
import { answer, signal } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { getMeetingMediaStorageLimitGb } from '../../media/storage/storage-limit.ts'
import { MeetingVideoRecordingSection } from './meeting-video-recording-section.tsx'

// The section renders with every feature flag on.
vi.mock('../../../base/feature-flags/use-feature-flag.ts', () => ({ useFeatureFlag: () => true }))

const events = signal<[MeetingMediaEvent]>()
const setNotificationPreferences = vi.fn(async (change: object) => change)
/**
 * Replaced, not changed in place, so that each answer about usage carries a new array.
 */
let recordings: StoredRecording[]

const video = (sessionId: string, bytes: number, busy = false) => ({
  sessionId,
  meetingId: sessionId,
  bytes,
  busy,
  hasCopy: false,
  createdAt: 'one day'
})

/**
 * Mimics two limits of the main process: it refuses more than 200 ids in one call, and it cannot
 * delete the video called moved, which it reports as failed and keeps.
 */
async function deleteRecordings(sessionIds: string[]) {
  if (sessionIds.length > 200) throw new Error('invalid recording sessions')
  const failedSessionIds = sessionIds.filter((id) => id === 'moved')
  recordings = recordings.filter(({ sessionId }) => sessionId === 'moved' || !sessionIds.includes(sessionId))
  return { deletedSessionIds: [], freedBytes: 0, failedSessionIds }
}

function open(screenCapture = 'granted') {
  // Built anew for each request, so recordings added later have titles too. The spaces around the
  // title check that the page trims it.
  const titles = () => answer(200, { list_data: recordings.map(({ meetingId: id }) => ({ data: { id, title: ` Call ${id} ` } })) })
  fakeReplies(
    { '/meetings/_list': titles },
    {
      platform: 'darwin',
      settings: { getPermissionsStatus: async () => ({ screenCapture }) },
      preferences: { getNotificationPreferences: async () => ({}), setNotificationPreferences },
      meetingMediaPoc: {
        setFeatureEnabled: async () => {},
        isAvailable: async () => true,
        onEvent: events.subscribe,
        getStorageUsage: async () => ({ recordings, usedBytes: recordings.reduce((sum, { bytes }) => sum + bytes, 0) }),
        deleteRecordings
      }
    }
  )
  renderSignedIn(<MeetingVideoRecordingSection />)
}

const press = async (name: string | RegExp, role = 'button') => userEvent.click(await screen.findByRole(role, { name }))
/**
 * Reads the titles of the ticked videos in the order in which the dialog lists them.
 */
const ticked = () =>
  screen.queryAllByRole('checkbox', { checked: true }).map((box) => box.closest('label')!.querySelector('.truncate')!.textContent)

beforeEach(() => {
  localStorage.clear()
  recordings = []
})

it('puts the switch back when the main process does not take the choice', async () => {
  open()
  await screen.findByText('On')
  // Fails once only, so the second press below is saved and clears the alert.
  setNotificationPreferences.mockRejectedValueOnce(new Error('disk full'))
  await press('Record meeting video', 'switch')
  await screen.findByText('Unable to save the video recording preference. Try again.')
  expect(screen.getByText('On')).toBeDefined()
  await press('Record meeting video', 'switch')
  expect([screen.getByText('Off'), screen.queryByRole('alert')]).toEqual([expect.anything(), null])
  expect(setNotificationPreferences).toHaveBeenLastCalledWith({ meetingVideoRecording: false })
})

// A denied permission can still be asked for, hence "required"; a restricted one falls to
// "unavailable". Both lock the switch.
it.each([
  ['denied', /is required/],
  ['restricted', /is unavailable/]
])('is off while the permission is %s', async (permission, description) => {
  open(permission)
  await screen.findByText(description)
  expect(screen.getByRole<HTMLButtonElement>('switch', { checked: false }).disabled).toBe(true)
})

it('saves only a whole limit, and leaves the field for a usual one', async () => {
  open()
  await press('Video storage limit', 'combobox')
  await press('Custom', 'option')
  const field = await screen.findByRole('spinbutton')
  // The field takes the keyboard a little after it appears, and typing before that could go
  // elsewhere.
  await waitFor(() => expect(document.activeElement).toBe(field))
  await userEvent.clear(field)
  // One above the upper end of 1 to 1000, so the limit stays at 5, where it was.
  await userEvent.type(field, '1001{Enter}')
  expect([screen.getByRole('alert').textContent, getMeetingMediaStorageLimitGb()]).toEqual(['Enter a whole number from 1 to 1000 GB.', 5])
  await userEvent.clear(field)
  await userEvent.type(field, '7{Enter}')
  expect(getMeetingMediaStorageLimitGb()).toBe(7)
  await press('Video storage limit', 'combobox')
  await press('10 GB', 'option')
  expect([screen.queryByRole('spinbutton'), getMeetingMediaStorageLimitGb()]).toEqual([null, 10])
})

it('never ticks again a video that the user has left out', async () => {
  // Together 8 GB against a limit of 5 GB. The dialog ticks dear, moved and old by itself and
  // passes over the busy one.
  recordings = [video('busy', 1e9, true), video('dear', 2e9), video('moved', 1e9), video('old', 1.5e9), video('new', 2.5e9)]
  open()
  await screen.findByText('Over your limit. Free up space from older videos.')
  await press('Free up space')
  // This press unticks dear, which leaves 1 GB and 1.5 GB, the 2.5 GB on the delete button below.
  await press(/Call dear/, 'checkbox')
  expect(ticked()).toEqual(['Call moved', 'Call old'])

  recordings = [...recordings, video('newest', 1e9)]
  // The event makes the page ask for usage again. Nothing new may be ticked, though the total is
  // now 9 GB and dear is left out.
  act(() => events.send({ type: 'playback-ready' } as MeetingMediaEvent))
  await screen.findByText('Call newest')
  await press('Delete 2 videos · 2.5 GB')
  await screen.findByText(/^Some videos could not be deleted/)
  // The old video is gone and the moved one has failed, so it alone is still ticked and dear is
  // still left out.
  expect(ticked()).toEqual(['Call moved'])
})

it('lists what it ticks first, and says which videos are uploaded and how many of the selected would be gone for good', async () => {
  // The uploaded video comes second here but must be ticked and listed first, because deleting it
  // loses nothing for good.
  recordings = [video('only here', 1e9), { ...video('safe', 3e9), hasCopy: true }]
  open()
  await press('Free up space')
  await screen.findByText('one day · Uploaded')
  expect(screen.getAllByRole('checkbox')[0]).toBe(screen.getByRole('checkbox', { checked: true }))
  screen.getByText('one day · Plays only on this device')
  expect([ticked(), screen.queryByText(/gone for good/)]).toEqual([['Call safe'], null])
  await press(/Call only here/, 'checkbox')
  await screen.findByText('1 of the selected videos plays only here, and would be gone for good.')
})

it('deletes more videos than the main process takes at once', async () => {
  // 205 videos of 1 GB each, of which 202 are ticked and 3 GB remain. The fake throws above 200
  // ids, so this passes only if the page splits the delete over several calls. The dialog closes
  // because none of them failed.
  recordings = Array.from({ length: 205 }, (_, index) => video(`v${index}`, 1e9))
  open()
  await press('Free up space')
  await userEvent.click(await screen.findByText('Delete 202 videos · 202 GB'))
  await screen.findByText('3.0 GB of 5 GB used by meeting videos on this device.')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
})
