import { addMeeting } from '../meetings/new-meeting.ts'
import type { CalendarEventRecord, MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** The meeting of a calendar event, which is made when it is first asked for. All who are invited share it. */
export function meetingOfEvent(records: Records, event: CalendarEventRecord): MeetingRecord {
  const known = event.meeting_id === null ? undefined : records.of('meeting').get(event.meeting_id)
  if (known) return known

  const userIds = event.participants.flatMap(({ user_id }) => user_id ?? [])
  const contactIds = event.participants.flatMap(({ contact_id }) => contact_id ?? [])
  const accountIds = [...new Set(contactIds.flatMap((id) => records.of('contact').get(id)?.account_id ?? []))]
  const deals = records.of('pipeline').all()
  const host = event.participants.find(({ is_host }) => is_host)?.user_id ?? event.user_id
  const meeting = addMeeting(records, host, {
    title: event.title,
    description: event.description,
    starts_at: event.starts_at,
    ends_at: event.ends_at,
    meeting_platform: event.conferencing_provider,
    meeting_url: event.conferencing_details?.url ?? null,
    reference_id_type: 'user_calendar_event',
    reference_id: event.group_key,
    invitee_user_id_list: [...new Set([host, ...userIds])],
    invitee_contact_id_list: contactIds,
    account_id_list: accountIds,
    pipeline_id_list: deals.filter(({ account_id }) => accountIds.includes(account_id)).map(({ id }) => id),
    meeting_participants: event.participants,
    is_external_meeting: contactIds.length > 0,
    is_sales_meeting: contactIds.length > 0
  })
  const events = records.of('user_calendar_event')
  for (const { id, group_key } of events.all()) if (group_key === event.group_key) events.change(id, { meeting_id: meeting.id })
  return meeting
}
