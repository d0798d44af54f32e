/*
 * Fills the tables in an order that lets later steps look up what earlier ones stored: customers,
 * then users, then past meetings, whose transcripts name both. Customers and calendar are handled
 * on each call, the team only while there is no organization. A past meeting starts as a calendar
 * event, becomes a meeting, and then gets its transcript, notes and summary.
 */
import { meetingOfEvent } from '../calendar/meeting-of-event.ts'
import { noteOfMeeting } from '../meetings/new-meeting.ts'
import { prepare } from '../meetings/prepare-meeting.ts'
import { writeSummary } from '../meetings/write-summary.ts'
import type { ObjectName, ObjectRecords } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { addEvent, planCalendar } from './calendar-events.ts'
import { accounts, contacts, deals, listedId, lists } from './customers.ts'
import { pastMeetings, type PastMeeting } from './past-meetings.ts'
import { organization, users } from './people.ts'
import { stableId } from './stable-id.ts'

const HALF_HOUR_MS = 30 * 60_000

/** Gives a new backend the sales team that it serves, and every backend a calendar for the days to come. */
export function seedTeam(records: Records): void {
  addCustomers(records)
  if (records.of('organization').all().length === 0) addTeam(records)
  planCalendar(records)
}

function addCustomers(records: Records): void {
  put(records, 'account', accounts)
  put(records, 'contact', contacts)
  put(records, 'pipeline', deals)
  for (const [name, rows] of Object.entries(lists)) {
    // The id is made from the table's name and the row's position, so a new row belongs at the end
    // of its list. Put in the middle, it would meet the stored record of another row.
    const withIds = rows.map((row, index) => ({ ...row, id: listedId(name, index) }))
    put(records, name as ObjectName, withIds as ObjectRecords[ObjectName][])
  }
}

function addTeam(records: Records): void {
  put(records, 'user', users)
  for (const meeting of pastMeetings) addPastMeeting(records, meeting)
  // The organization comes last, since it tells that everything is there.
  put(records, 'organization', [organization])
}

/** A data folder from before a record or a field was there gets it too, and keeps what it has. */
function put<Name extends ObjectName>(records: Records, name: Name, rows: ObjectRecords[Name][]): void {
  const table = records.of(name)
  for (const row of rows) {
    const stored = table.get(row.id)
    // A field counts as there even when it holds null. Stored values are spread last and win: a
    // row { a: 1, b: 2 } over a stored { a: 5 } gives { a: 5, b: 2 }. Nothing is written if no
    // field is lacking.
    if (!stored || Object.keys(row).some((field) => !(field in stored))) table.put({ ...row, ...stored })
  }
}

function addPastMeeting(records: Records, past: PastMeeting): void {
  const event = addEvent(records, workdaysAgo(past.workdaysAgo), past)
  const meeting = meetingOfEvent(records, event)
  const start = Date.parse(event.starts_at)
  records.of('meeting').change(meeting.id, {
    created_at: event.starts_at,
    started_at: event.starts_at,
    ended_at: event.ends_at,
    meeting_status: 'completed',
    is_recorded: true,
    has_transcript: true,
    attendee_user_id_list: meeting.invitee_user_id_list,
    attendee_contact_id_list: meeting.invitee_contact_id_list
  })

  const lines = past.transcript.trim().split('\n')
  // Counted without the line breaks, so that the lengths added to spoken below sum up to exactly
  // this.
  const length = lines.join('').length
  let spoken = 0
  for (const [index, line] of lines.entries()) {
    // Only the first ': ' parts the speaker from the text; later ones are joined back in. The
    // speaker is written as a key such as 'mara', tried first as a user and then as a contact.
    const [name = '', ...text] = line.split(': ')
    const user = records.of('user').get(stableId(name))
    records.of('transcript_sentence').put({
      id: `${meeting.id}/${index}`,
      meeting_id: meeting.id,
      text: text.join(': '),
      speaker: user?.display_name ?? records.of('contact').get(stableId(name))?.display_name ?? null,
      speaker_user_id: user?.id ?? null,
      start_timestamp: new Date(start + Math.round((spoken / length) * HALF_HOUR_MS)).toISOString()
    })
    // Added after the sentence is stored, so the first one starts with the meeting. With lines of
    // 40 and 60 characters the second starts at 40/100 of the half hour, which is 12 minutes in.
    spoken += line.length
  }

  prepare(records, meeting)
  const note = noteOfMeeting(records, meeting.id)
  const view = records.of('note_view').find(({ note_id, is_default }) => note_id === note?.id && is_default === true)
  if (view) records.of('note_view').change(view.id, { content: past.notes })
  writeSummary(records, meeting)
}

function workdaysAgo(count: number): Date {
  const day = new Date()
  for (let left = count; left > 0;) {
    day.setDate(day.getDate() - 1)
    // Sunday is 0 and Saturday 6, so both leave no remainder and don't count. One workday before a
    // Monday is therefore the Friday. A count of 0 gives today, even on a weekend.
    if (day.getDay() % 6 !== 0) left--
  }
  return day
}
