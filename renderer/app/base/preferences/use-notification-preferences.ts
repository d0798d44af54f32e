import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import type { NotificationPreferences } from '#shared/preferences/notification-preferences.ts'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from './notification-preferences-query-key.ts'

/** Marks every change that is on its way to the main process. */
export const SET_NOTIFICATION_PREFERENCES_MUTATION_KEY = [...NOTIFICATION_PREFERENCES_QUERY_KEY, 'set']

/** The user's switches for notices and recording habits. A change shows once the main process has accepted it. */
export function useNotificationPreferences() {
  const { data: preferences, isLoading } = useQuery({
    queryKey: NOTIFICATION_PREFERENCES_QUERY_KEY,
    queryFn: () => window.desktopBridge.preferences.getNotificationPreferences(),
    staleTime: Infinity
  })
  const { mutate, mutateAsync } = useSetNotificationPreferences()

  return {
    preferences,
    isLoading,
    setScheduledMeetings: (scheduledMeetings: boolean) => mutate({ scheduledMeetings }),
    setMeetingDetection: (meetingDetection: boolean) => mutate({ meetingDetection }),
    setMenuBarVisible: (menuBarVisible: boolean) => mutate({ menuBarVisible }),
    setFloatingWidgetVisible: (floatingWidgetVisible: boolean) => mutate({ floatingWidgetVisible }),
    setPreferBotRecording: (preferBotRecording: boolean) => mutate({ preferBotRecording }),
    setIdentifySpeakersByName: (identifySpeakersByName: boolean) => mutate({ identifySpeakersByName }),
    setQuietRecordingWarning: (quietRecordingWarning: boolean) => mutate({ quietRecordingWarning }),
    setAutoStopNotification: (autoStopNotification: boolean) => mutate({ autoStopNotification }),
    setMeetingVideoRecording: (meetingVideoRecording: boolean, options?: { onError?: () => void }) => {
      // The handlers of `mutate` would not be called once another change has followed.
      mutateAsync({ meetingVideoRecording }).catch(() => options?.onError?.())
    }
  }
}

/** Changes some of the switches, and shows what the main process has made of it. */
export function useSetNotificationPreferences() {
  const queryClient = useQueryClient()
  return useMutation({
    mutationKey: SET_NOTIFICATION_PREFERENCES_MUTATION_KEY,
    mutationFn: (change: Partial<NotificationPreferences>) => window.desktopBridge.preferences.setNotificationPreferences(change),
    onSuccess: (accepted) => queryClient.setQueryData(NOTIFICATION_PREFERENCES_QUERY_KEY, accepted)
  })
}
