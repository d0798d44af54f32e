import { apiClient } from '#packages/openapi-client/index.ts'
import type { PatchMeetingBody } from '#packages/openapi-client/operations/index.ts'
import { toast } from '#packages/ui/index.ts'

/** Changes fields of a meeting. `patch` answers whether it worked, and tells the user when it didn't. */
export function useMeetingPatch({ meetingId, onSuccess }: { meetingId: string; onSuccess?: () => void }) {
  const { mutateAsync, isPending } = apiClient.MeetingService.usePatchMeeting()

  async function patch(body: PatchMeetingBody): Promise<boolean> {
    try {
      await mutateAsync({ path: { meeting_id: meetingId }, body })
    } catch {
      toast({ variant: 'destructive', description: 'Failed to update meeting' })
      return false
    }
    onSuccess?.()
    return true
  }

  return { patch, isPending }
}
