/*
 * Runs the hook that keeps the page's copy of the recording choice in step, against a stubbed
 * bridge and the shared query client. One test starts from a no that sits only in the page's
 * storage, the other from a no that the main process reports. The stub answers with
 * `meetingVideoRecording`, so a test sets it before it renders.
 */
import { act, waitFor } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from '../../../base/preferences/notification-preferences-query-key.ts'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { getMeetingMediaCaptureEnabled, setMeetingMediaCaptureEnabled } from './meeting-media-capture-enabled.ts'
import { useMeetingVideoRecordingCache } from './use-meeting-video-recording-cache.ts'

let meetingVideoRecording: boolean
/**
 * Answers with the change itself, which the hook then puts into the query cache as the
 * preferences.
 */
const setNotificationPreferences = vi.fn(async (change: object) => change)

beforeEach(() => {
  // Takes the migrated mark away too. Left over from an earlier test, it would keep a stored no
  // from counting as an old one.
  localStorage.clear()
  setNotificationPreferences.mockClear()
  vi.stubGlobal('desktopBridge', {
    preferences: { getNotificationPreferences: async () => ({ meetingVideoRecording }), setNotificationPreferences }
  })
})

function Cache({ isSyncApplied = true }) {
  useMeetingVideoRecordingCache(isSyncApplied)
  return null
}

const changeElsewhere = (value: boolean) =>
  act(() => void queryClient.setQueryData(NOTIFICATION_PREFERENCES_QUERY_KEY, { meetingVideoRecording: value }))

it('hands a no that only the device knew to the main process, once that knows whether it syncs', async () => {
  meetingVideoRecording = true
  setMeetingMediaCaptureEnabled(false)
  const { rerender } = renderSignedIn(<Cache isSyncApplied={false} />)
  await waitFor(() => expect(queryClient.getQueryData(NOTIFICATION_PREFERENCES_QUERY_KEY)).toBeDefined())
  // The query has answered by now, so only the missing sync flag still holds the hand-off back.
  expect(setNotificationPreferences).not.toHaveBeenCalled()

  rerender(<Cache />)
  await waitFor(() => expect(queryClient.getQueryData(NOTIFICATION_PREFERENCES_QUERY_KEY)).toEqual({ meetingVideoRecording: false }))
  expect(getMeetingMediaCaptureEnabled()).toBe(false)
  expect(setNotificationPreferences).toHaveBeenCalledExactlyOnceWith({ meetingVideoRecording: false })
})

it('does not hand back a no that it has only mirrored', async () => {
  meetingVideoRecording = false
  renderSignedIn(<Cache />)
  await waitFor(() => expect(getMeetingMediaCaptureEnabled()).toBe(false))
  // Mirroring has set the migrated mark, so the no in storage gives way to this yes.
  changeElsewhere(true)
  await waitFor(() => expect(getMeetingMediaCaptureEnabled()).toBe(true))
  expect(setNotificationPreferences).not.toHaveBeenCalled()
})
