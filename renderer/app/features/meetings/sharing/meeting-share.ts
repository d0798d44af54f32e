import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import type { CreateMeetingShareBody, MeetingShare } from '#packages/openapi-client/operations/index.ts'

/** A share of the whole meeting, for anybody and for good. */
export function buildPublicMeetingShareRequest(meetingId: string): CreateMeetingShareBody {
  return {
    meeting_id: meetingId,
    access_type: 'PUBLIC',
    authorized_emails: null,
    include_ai_content: true,
    start_offset: null,
    end_offset: null,
    expires_at: null,
    notify_recipient: false
  }
}

/** Whether a share is such a one, so that its link can be handed out again. */
export function isReusableAnonymousMeetingShare({ access_type, authorized_emails, expires_at }: MeetingShare): boolean {
  return access_type === 'PUBLIC' && authorized_emails === null && expires_at === null
}

export function getMeetingShareUrl({ id }: MeetingShare): string {
  return `${WEBAPP_URL}/public/meeting/shares/${id}`
}
