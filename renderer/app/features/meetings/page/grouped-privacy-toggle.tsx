import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { MeetingPrivacyInlineToggle } from '../header/meeting-privacy-inline-toggle.tsx'

/** Who may see a meeting, as one of the top bar's grouped controls. */
export function GroupedPrivacyToggle({ record: { data, is_editable }, onUpdate }: { record: MeetingEntry; onUpdate: () => void }) {
  return (
    <MeetingPrivacyInlineToggle
      meetingId={data.id}
      isPrivate={data.is_private ?? false}
      organizerUserId={data.organizer_user_id}
      isMeetingEditable={is_editable}
      onUpdate={onUpdate}
      showSeparator={false}
      grouped
    />
  )
}
