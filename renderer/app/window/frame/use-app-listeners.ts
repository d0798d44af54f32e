/*
 * Mounts the app-wide hooks in one place, so that a single call from the signed-in layout starts
 * them together and its unmounting ends them together. They hand nothing back to the layout. Two
 * are given something: the recording listeners get a function that makes a meeting, and the video
 * recording cache gets the result of the preferences sync.
 */
import { useLiveInsightsHost } from '../../features/live-insights/use-live-insights-host.ts'
import { useMeetingMediaPocAvailability } from '../../features/media/use-meeting-media-poc-availability.ts'
import { useMeetingMediaStorageWarning } from '../../features/media/storage/use-meeting-media-storage-warning.ts'
import { useMeetingVideoRecordingCache } from '../../features/media/preference/use-meeting-video-recording-cache.ts'
import { useNotificationAnalyticsListeners } from '../../features/recording/notices/use-notification-analytics-listeners.ts'
import { useNotificationIpcListeners } from '../../features/recording/notices/use-notification-ipc-listeners.ts'
import { useEchoCancellationFlagSync } from '../../features/recording/preferences/use-echo-cancellation-flag-sync.ts'
import { useNoteRequests } from '../../features/recording/starting/use-note-requests.ts'
import { type MakeMeeting, useRecordingIpcListeners } from '../../features/recording/listening/use-recording-ipc-listeners.ts'
import { useRecordingPreferenceSync } from '../../features/recording/preferences/use-recording-preference-sync.ts'
import { usePreferencesSync } from '../../base/preferences/use-preferences-sync.ts'
import { useRecentlyViewedMeetingsIdentity } from '../../features/meeting-records/recently-viewed/use-recently-viewed-meetings-identity.ts'
import { useSpeakerIdentificationFlagSync } from '../../features/speakers/use-speaker-identification-flag-sync.ts'
import { useSpeakerNamesPrompt } from '../../features/speakers/use-speaker-names-prompt.ts'

/** Few need it, and the notes are much to load. */
const makeMeeting: MakeMeeting = async (...note) =>
  (await import('../../features/meetings/page/local-first/provision-draft.ts')).makeMeetingOf(...note)

/** What listens for as long as a user is signed in, whichever page is open. */
export function useAppListeners(): void {
  // React tells hooks apart by their order, so none of these calls may become conditional or
  // follow an early return.
  useNotificationIpcListeners()
  useNoteRequests()
  useNotificationAnalyticsListeners()
  // `makeMeeting` stands outside the hook and so is the same function in every render; an effect
  // that depends on it does not start again. Calling it is what loads the provisioning module.
  useRecordingIpcListeners(makeMeeting)
  useLiveInsightsHost()
  useMeetingMediaPocAvailability()
  useMeetingMediaStorageWarning()
  useEchoCancellationFlagSync()
  useSpeakerIdentificationFlagSync()
  // The argument is evaluated first, so the preferences sync runs before the cache hook that takes
  // its result.
  useMeetingVideoRecordingCache(usePreferencesSync())
  useSpeakerNamesPrompt()
  useRecordingPreferenceSync()
  useRecentlyViewedMeetingsIdentity()
}
