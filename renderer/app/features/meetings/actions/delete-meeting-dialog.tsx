import { useRouter } from '@tanstack/react-router'
import type { Meeting } from '#packages/openapi-client/operations/index.ts'
import { ConfirmationDialog } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { parseMeetingIdFromPathname } from '../../meeting-records/meeting-route-id.ts'
import { discardLocalNoteDraft } from '../../notes/drafts/discard-draft.ts'
import { getLocalDraftIdForMeeting } from '../../notes/drafts/draft-registry.ts'
import { leadsToMeeting } from '../../notes/drafts/use-is-meeting-open.ts'
import { wordsOnDeviceKey } from '../../notes/editing/words-on-device.ts'
import { getMeetingDeleteConfirmation } from './delete-confirmation.ts'
import type { useDeleteMeeting } from './use-delete-meeting.ts'

interface DeleteMeetingDialogProps {
  open: boolean
  meeting: Meeting
  hasActiveRecording: boolean
  canDelete: boolean
  deletion: ReturnType<typeof useDeleteMeeting>
  onClose: () => void
}

/** Asks whether to delete a meeting, deletes it, and leaves its page. After a failure it stays open for another try. */
export function DeleteMeetingDialog({ open, meeting, hasActiveRecording, canDelete, deletion, onClose }: DeleteMeetingDialogProps) {
  const router = useRouter()
  const { id: ownerId, organization_id: orgId } = useCurrentUser()
  const { title, description } = getMeetingDeleteConfirmation(meeting, ownerId, hasActiveRecording)

  async function leave(): Promise<void> {
    onClose()
    // A notice or the nub may have led to another page meanwhile.
    const shown = parseMeetingIdFromPathname(router.state.location.pathname)
    if (leadsToMeeting(shown, meeting.id)) await router.navigate({ to: '/' })
    // Only now that no page shows it. It would stand on the home page as a note that is still to be synced.
    const draftId = getLocalDraftIdForMeeting(orgId, ownerId, meeting.id)
    if (draftId) await discardLocalNoteDraft({ orgId, ownerId, draftId })
    await discardLocalNoteDraft(wordsOnDeviceKey(orgId, ownerId, meeting.id))
  }

  return (
    <ConfirmationDialog
      open={open}
      testId="meeting-delete-confirmation"
      variant="destructive"
      title={title}
      description={hasActiveRecording ? description : `Any active recording will stop. ${description}`}
      cancelLabel="Cancel"
      confirmLabel={hasActiveRecording ? 'Stop and delete' : 'Delete'}
      runningLabel="Deleting…"
      isRunning={deletion.isPending}
      canConfirm={canDelete}
      onConfirm={() =>
        detach(
          deletion.deleteMeeting(meeting, () => detach(leave(), 'leave the deleted meeting')),
          'delete the meeting'
        )
      }
      onCancel={onClose}
    />
  )
}
