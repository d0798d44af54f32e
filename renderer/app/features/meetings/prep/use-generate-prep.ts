/*
 * Sends the request for a preparation and keeps a busy flag around it, both here and for an
 * optional listener. A failure ends in a toast and is not thrown on to the caller.
 */
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import { toast } from '#packages/ui/index.ts'
import type { PreMeetingPrepQuery } from './use-pre-meeting-prep.ts'

/** Asks the backend for a meeting's preparation. It counts as generating until the preparation's own status says how it goes on. */
export function useGeneratePrep(meetingId: string, prepQuery: PreMeetingPrepQuery, onGeneratingChange?: (isGenerating: boolean) => void) {
  const [isGenerating, setIsGenerating] = useState(false)
  // The `catch` below has its own toast, so the client's notification is switched off.
  const request = apiClient.MeetingService.useGeneratePreMeetingPrep({ mutationOptions: { errorNotification: false } })

  const tell = (generating: boolean) => {
    setIsGenerating(generating)
    onGeneratingChange?.(generating)
  }

  async function generate(): Promise<void> {
    tell(true)
    try {
      await request.mutateAsync({ path: { meeting_id: meetingId } })
      // Awaited, so that the flag falls only after the new status has been asked for; otherwise
      // the offer to generate could show again in between.
      await prepQuery.refetch()
    } catch {
      toast({
        title: translate('desktop:meetingPrep.generateFailed', 'Failed to generate meeting prep. Please try again.'),
        variant: 'destructive'
      })
    } finally {
      tell(false)
    }
  }

  return { generate, isGenerating }
}
