import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { MeetingPrivacyFlyout } from '../../meetings/privacy/meeting-privacy-flyout.tsx'

/** The privacy menu of a meeting in a list. It shows while its row, which has the class "group", is hovered or holds the focus. */
export function RowPrivacyMenu({ meeting: { data, is_editable }, onUpdate }: { meeting: MeetingEntry; onUpdate(): void }) {
  return (
    <MeetingPrivacyFlyout
      meetingId={data.id}
      isPrivate={data.is_private ?? false}
      organizerUserId={data.organizer_user_id}
      isMeetingEditable={is_editable}
      onUpdate={onUpdate}
    />
  )
}
