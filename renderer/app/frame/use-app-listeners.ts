/*
 * Gathers the app-wide listeners into one hook, so that a single call in a component that stays
 * mounted runs them all. The hooks take no arguments here and hand nothing back, so none depends
 * on another's result at this place. Their effects live as long as the calling component does.
 */
import { useLiveInsightsHost } from '../live-insights/use-live-insights-host.ts'
import { useMeetingMediaPocAvailability } from '../media/use-meeting-media-poc-availability.ts'
import { useMeetingMediaStorageWarning } from '../media/use-meeting-media-storage-warning.ts'
import { useNotificationAnalyticsListeners } from '../notifications/use-notification-analytics-listeners.ts'
import { useNotificationIpcListeners } from '../notifications/use-notification-ipc-listeners.ts'
import { useEchoCancellationFlagSync } from '../recording/use-echo-cancellation-flag-sync.ts'
import { useRecordingIpcListeners } from '../recording/use-recording-ipc-listeners.ts'
import { useRecordingPreferenceSync } from '../recording/use-recording-preference-sync.ts'
import { usePreferencesSync } from '../settings/use-preferences-sync.ts'
import { useRecentlyViewedMeetingsIdentity } from '../sidebar/use-recently-viewed-meetings-identity.ts'
import { useSpeakerIdentificationFlagSync } from '../speakers/use-speaker-identification-flag-sync.ts'
import { useSpeakerNamesPrompt } from '../speakers/use-speaker-names-prompt.ts'

/** What listens for as long as a user is signed in, whichever page is open. */
export function useAppListeners(): void {
  // React matches hooks to their state by the order of the calls, so each one has to run on every
  // render: none may stand behind a condition or an early return.
  useNotificationIpcListeners()
  useNotificationAnalyticsListeners()
  useRecordingIpcListeners()
  useLiveInsightsHost()
  useMeetingMediaPocAvailability()
  useMeetingMediaStorageWarning()
  useEchoCancellationFlagSync()
  useSpeakerIdentificationFlagSync()
  usePreferencesSync()
  useSpeakerNamesPrompt()
  useRecordingPreferenceSync()
  useRecentlyViewedMeetingsIdentity()
}
