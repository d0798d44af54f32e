import { addMeeting, noteOfMeeting } from '../../backend/meetings/new-meeting.ts'
import type { Backend } from '../../backend/start-backend.ts'
import type { MeetingRecord } from '../../backend/storage/object-records.ts'
import { addLongTalk } from '../../e2e/support/planned-meeting.ts'

const SIX_HOURS_MS = 6 * 60 * 60_000

/** The recorded meetings of the first user, the latest first. */
export function pastMeetingsOf({ records }: Backend): MeetingRecord[] {
  const userId = records.of('user').all()[0]!.id
  const isTheirs = ({ is_recorded, invitee_user_id_list }: MeetingRecord) => is_recorded && invitee_user_id_list.includes(userId)
  const meetings = records.of('meeting').all().filter(isTheirs)
  return meetings.sort((one, other) => other.starts_at!.localeCompare(one.starts_at!))
}

/** Leaves the first user so many recorded meetings, four a day, and answers with the ids of the new ones, the latest first. */
export function givePastMeetings(backend: Backend, count: number): string[] {
  const { records } = backend
  const userId = records.of('user').all()[0]!.id
  const recorded = pastMeetingsOf(backend)
  return Array.from({ length: count - recorded.length }, (_, place) => {
    const index = recorded.length + place
    const starts_at = new Date(Date.now() - (index + 1) * SIX_HOURS_MS).toISOString()
    const times = { starts_at, started_at: starts_at, ended_at: starts_at }
    const fields = { ...recorded[index % recorded.length]!, ...times, id: crypto.randomUUID(), title: `Call ${index + 1}` }
    return addMeeting(records, userId, fields).id
  })
}

/** Gives a meeting a talk of nearly an hour, and notes of so many kilobytes. */
export function fillMeeting(backend: Backend, meetingId: string, noteKilobytes: number): void {
  const { records } = backend
  addLongTalk(backend, meetingId, 1000)
  const noteId = noteOfMeeting(records, meetingId)!.id
  const view = records.of('note_view').find(({ note_id }) => note_id === noteId)!
  const lines = Array.from(
    { length: noteKilobytes * 10 },
    (_, index) => `Line ${index} of what Dana wants from the pilot, and why the price matters to her team.`
  )
  records.of('note_view').change(view.id, { content: lines.join('\n\n') })
}
