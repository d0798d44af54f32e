import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { useCaptureState } from '../../recording/state/use-capture-state.ts'
import { MeetingPrivacyInlineToggle } from '../header/meeting-privacy-inline-toggle.tsx'
import { QuickShareLinkButton } from '../sharing/quick-share-link-button.tsx'

/** Who may see a meeting, and its public link once it has been recorded: the top bar's group of controls. */
export function GroupedMeetingControls({ record: { data, is_editable }, onUpdate }: { record: MeetingEntry; onUpdate: () => void }) {
  const { isRecording } = useCaptureState(data.id)
  return (
    <>
      {!isRecording && (
        <MeetingPrivacyInlineToggle
          meetingId={data.id}
          isPrivate={data.is_private ?? false}
          organizerUserId={data.organizer_user_id}
          isMeetingEditable={is_editable}
          onUpdate={onUpdate}
          showSeparator={false}
          grouped
        />
      )}
      {data.is_recorded && <QuickShareLinkButton meeting={data} isMeetingRecorded grouped />}
    </>
  )
}
