import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import type { SpeakerIdentificationStatus } from '#shared/speakers/speaker-identification.ts'

const SPEAKER_IDENTIFICATION_STATUS_QUERY_KEY = ['speaker-identification-status']
const PENDING_POLL_MS = 2000

/** Whether the user may still do something that brings speakers' names: give a permission, or install the browser extension. */
function isPending({ accessibility, bridgeAvailable, extensionConnected }: SpeakerIdentificationStatus): boolean {
  return accessibility === 'not-granted' || (bridgeAvailable && !extensionConnected)
}

/** How ready the sources of speakers' names are, and what makes them ready. All users of the hook see the same status. */
export function useSpeakerIdentificationStatus({ poll = true, enabled = true } = {}) {
  const queryClient = useQueryClient()
  const { data: status, isLoading } = useQuery({
    queryKey: SPEAKER_IDENTIFICATION_STATUS_QUERY_KEY,
    queryFn: () => window.desktopBridge.settings.getSpeakerIdentificationStatus(),
    enabled,
    refetchInterval: ({ state }) => poll && state.data !== undefined && isPending(state.data) && PENDING_POLL_MS
  })

  useEffect(
    () =>
      window.desktopBridge.settings.onSpeakerIdentificationStatusChanged(
        () => void queryClient.invalidateQueries({ queryKey: SPEAKER_IDENTIFICATION_STATUS_QUERY_KEY })
      ),
    [queryClient]
  )

  const accessibility = useMutation({
    mutationFn: () => window.desktopBridge.settings.requestAccessibilityPermission(),
    onSuccess: (answered) => queryClient.setQueryData(SPEAKER_IDENTIFICATION_STATUS_QUERY_KEY, answered)
  })
  const extension = useMutation({ mutationFn: () => window.desktopBridge.settings.installSpeakerNamesExtension() })
  const suggestion = useMutation({
    mutationFn: (meetingId: string) => window.desktopBridge.settings.dismissSpeakerNamesExtensionSuggestion(meetingId),
    onSuccess: () => void queryClient.invalidateQueries({ queryKey: SPEAKER_IDENTIFICATION_STATUS_QUERY_KEY })
  })

  return {
    status,
    isLoading,
    requestAccessibility: () => accessibility.mutate(),
    requestAccessibilityAsync: () => accessibility.mutateAsync(),
    isRequestingAccessibility: accessibility.isPending,
    installExtension: () => extension.mutate(),
    dismissExtensionSuggestion: (meetingId: string) => suggestion.mutate(meetingId)
  }
}
