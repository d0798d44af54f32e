/*
 * Settles which side wins when the page's copy and the main process differ. The effect runs on a
 * change of the main value, the sync flag or the pending writes, and the resolver tells it to
 * wait, to mirror the main value or to hand an old no over. The answer to a hand-off goes into the
 * query cache, from where it comes back as the main value and is mirrored like any other.
 */
import { useIsMutating, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from '../../../base/preferences/notification-preferences-query-key.ts'
import {
  SET_NOTIFICATION_PREFERENCES_MUTATION_KEY,
  useNotificationPreferences
} from '../../../base/preferences/use-notification-preferences.ts'
import {
  hasLegacyMeetingMediaCaptureOff,
  markLegacyMeetingMediaCaptureMigrated,
  mirrorMeetingMediaCaptureEnabled
} from './meeting-media-capture-enabled.ts'

/** Keeps the page's copy of whether meetings are recorded as video equal to the main process's, once that knows whether it syncs. */
export function useMeetingVideoRecordingCache(syncFlagApplied: boolean): void {
  const queryClient = useQueryClient()
  const mainValue = useNotificationPreferences().preferences?.meetingVideoRecording
  const writePending = useIsMutating({ mutationKey: SET_NOTIFICATION_PREFERENCES_MUTATION_KEY }) > 0
  // While this is 'running', a further run of the effect does not send the no twice. After a
  // failure it is 'open' again, but the next try waits until one of the effect's dependencies
  // changes.
  const handOff = useRef<'open' | 'running' | 'done'>('open')

  useEffect(() => {
    const legacyOffPending = handOff.current !== 'done' && hasLegacyMeetingMediaCaptureOff()
    const action = resolveMeetingVideoRecordingCacheAction({ mainValue, syncFlagApplied, writePending, legacyOffPending })
    if (action === 'mirror') {
      // A no that is only mirrored must not pass for an old one: it would undo a later yes, or reach the next user.
      markLegacyMeetingMediaCaptureMigrated()
      mirrorMeetingMediaCaptureEnabled(mainValue === true)
    } else if (action === 'hand-off' && handOff.current === 'open') {
      handOff.current = 'running'
      window.desktopBridge.preferences.setNotificationPreferences({ meetingVideoRecording: false }).then(
        (preferences) => {
          // Both marks are set before the cache changes, since that change can run the effect
          // again.
          handOff.current = 'done'
          markLegacyMeetingMediaCaptureMigrated()
          queryClient.setQueryData(NOTIFICATION_PREFERENCES_QUERY_KEY, preferences)
        },
        (error: unknown) => {
          handOff.current = 'open'
          console.warn('[Preferences] Failed to hand the video recording choice to main:', error)
        }
      )
    }
  }, [mainValue, syncFlagApplied, writePending, queryClient])
}

interface CacheInputs {
  mainValue: boolean | undefined
  syncFlagApplied: boolean
  writePending: boolean
  legacyOffPending: boolean
}

function resolveMeetingVideoRecordingCacheAction({ mainValue, syncFlagApplied, writePending, legacyOffPending }: CacheInputs) {
  // Without the first check a value not yet known would be mirrored as a no, because the mirror
  // compares with true.
  if (mainValue === undefined || !syncFlagApplied || writePending) return 'wait'
  return legacyOffPending ? 'hand-off' : 'mirror'
}
