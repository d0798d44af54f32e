import { suggestFromAttendees } from '../crm/suggestions.ts'
import { addMeeting } from '../meetings/new-meeting.ts'
import type { CalendarEventRecord, MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** The meeting of a calendar event, which is made where there is none yet. All who are invited share it. */
export function meetingOfEvent(records: Records, event: CalendarEventRecord): MeetingRecord {
  const known = event.meeting_id === null ? undefined : records.of('meeting').get(event.meeting_id)
  if (known) return known

  const { title, description, starts_at, ends_at } = event
  const meeting = addMeeting(records, hostOf(event), { title, description, starts_at, ends_at, ...detailsOf(records, event) })
  suggestFromAttendees(records, meeting)
  setMeeting(records, event, meeting.id)
  return meeting
}

/** Makes a meeting that began without a calendar that of an event. It learns from the event who was invited, and keeps whom it knew. */
export function linkToEvent(records: Records, meeting: MeetingRecord, event: CalendarEventRecord): void {
  const former = records.of('user_calendar_event').find(({ meeting_id }) => meeting_id === meeting.id)
  if (former) unlinkFromEvent(records, meeting, former)
  const details = detailsOf(records, event)
  const withKnown = (field: 'invitee_user_id_list' | 'invitee_contact_id_list' | 'account_id_list' | 'pipeline_id_list') => [
    ...new Set([...meeting[field], ...details[field]])
  ]
  const linked = records.of('meeting').change(meeting.id, {
    ...details,
    invitee_user_id_list: withKnown('invitee_user_id_list'),
    invitee_contact_id_list: withKnown('invitee_contact_id_list'),
    account_id_list: withKnown('account_id_list'),
    pipeline_id_list: withKnown('pipeline_id_list'),
    meeting_platform: meeting.meeting_platform ?? details.meeting_platform,
    meeting_url: meeting.meeting_url ?? details.meeting_url,
    updated_at: new Date().toISOString()
  })
  suggestFromAttendees(records, linked)
  setMeeting(records, event, meeting.id)
}

/** Separates the two again. An event that had a meeting of its own before gets it back. */
export function unlinkFromEvent(records: Records, meeting: MeetingRecord, event: CalendarEventRecord): void {
  const meetings = records.of('meeting')
  meetings.change(meeting.id, { reference_id_type: null, reference_id: null, updated_at: new Date().toISOString() })
  setMeeting(records, event, meetings.find(({ reference_id }) => reference_id === event.group_key)?.id ?? null)
}

/** Everybody who is invited has a copy of the event. */
function setMeeting(records: Records, event: CalendarEventRecord, meeting_id: string | null): void {
  const events = records.of('user_calendar_event')
  for (const { id, group_key } of events.all()) if (group_key === event.group_key) events.change(id, { meeting_id })
}

/** What a meeting knows from its event: where it takes place, who comes, and which deals it is about. */
function detailsOf(records: Records, event: CalendarEventRecord) {
  const userIds = event.participants.flatMap(({ user_id }) => user_id ?? [])
  const contactIds = event.participants.flatMap(({ contact_id }) => contact_id ?? [])
  const accountIds = [...new Set(contactIds.flatMap((id) => records.of('contact').get(id)?.account_id ?? []))]
  const deals = records.of('pipeline').all()
  return {
    meeting_platform: event.conferencing_provider,
    meeting_url: event.conferencing_details?.url ?? null,
    reference_id_type: 'user_calendar_event',
    reference_id: event.group_key,
    invitee_user_id_list: [...new Set([hostOf(event), ...userIds])],
    invitee_contact_id_list: contactIds,
    account_id_list: accountIds,
    pipeline_id_list: deals.filter(({ account_id }) => accountIds.includes(account_id)).map(({ id }) => id),
    meeting_participants: event.participants,
    is_external_meeting: contactIds.length > 0,
    is_sales_meeting: contactIds.length > 0
  }
}

function hostOf(event: CalendarEventRecord): string {
  return event.participants.find(({ is_host }) => is_host)?.user_id ?? event.user_id
}
