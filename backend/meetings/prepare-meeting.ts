import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { summarise } from '../summary/summarise.ts'
import { addNoteView, noteOfMeeting } from './new-meeting.ts'
import { spokenIn } from './transcript.ts'

/** The app finds the preparation among the documents of a note by this name. */
const PREP_VIEW_NAME = 'Pre-Meeting Prep'

/** Writes what the team knows before a meeting: who comes, the deals, and what was agreed the last time. */
export function prepare(records: Records, meeting: MeetingRecord): void {
  const content = [...peopleSection(records, meeting), ...dealSection(records, meeting), ...lastTimeSection(records, meeting)].join('\n\n')
  if (!content) {
    const error_message = 'Nobody from outside the company is invited, so there is nothing to prepare.'
    records.of('pre_meeting_prep').put({ id: meeting.id, status: 'SKIPPED', content: null, error_message })
    return
  }
  records.of('pre_meeting_prep').put({ id: meeting.id, status: 'COMPLETED', content, error_message: null })
  const note = noteOfMeeting(records, meeting.id)
  if (!note) return
  const views = records.of('note_view')
  const old = views.find(({ note_id, view_name }) => note_id === note.id && view_name === PREP_VIEW_NAME)
  const view = old ?? addNoteView(records, { note_id: note.id, view_name: PREP_VIEW_NAME })
  const now = new Date().toISOString()
  views.change(view.id, { content, content_updated_at: now, updated_at: now, current_history_id: crypto.randomUUID() })
}

function peopleSection(records: Records, meeting: MeetingRecord): string[] {
  const contacts = meeting.invitee_contact_id_list.flatMap((id) => records.of('contact').get(id) ?? [])
  const lines = contacts.map(({ display_name, job_title, account_id }) => {
    const account = account_id === null ? undefined : records.of('account').get(account_id)
    return `- **${display_name}**${job_title ? `, ${job_title}` : ''}${account ? ` at ${account.display_name}` : ''}`
  })
  return lines.length > 0 ? ['## Who you are meeting', lines.join('\n')] : []
}

function dealSection(records: Records, meeting: MeetingRecord): string[] {
  const deals = records.of('pipeline').all()
  const open = deals.filter(({ id, account_id }) => meeting.pipeline_id_list.includes(id) || meeting.account_id_list.includes(account_id))
  const lines = open.map(({ display_name, amount, expected_close_date }) => {
    const day = new Date(`${expected_close_date}T00:00`).toLocaleDateString('en', { month: 'long', day: 'numeric' })
    return `- **${display_name}**: €${amount.toLocaleString('en')}, expected to close on ${day}`
  })
  return lines.length > 0 ? ['## Open deals', lines.join('\n')] : []
}

function lastTimeSection(records: Records, meeting: MeetingRecord): string[] {
  const meetings = records.of('meeting').all()
  const isEarlier = (one: MeetingRecord) =>
    one.id !== meeting.id && one.has_transcript && one.account_id_list.some((id) => meeting.account_id_list.includes(id))
  const [last] = meetings.filter(isEarlier).sort((one, other) => (other.started_at ?? '').localeCompare(one.started_at ?? ''))
  if (!last) return []
  const { gist, nextSteps } = summarise(spokenIn(records, last))
  const steps = nextSteps.map(({ speaker, text }) => `- ${speaker ? `**${speaker}:** ` : ''}${text}`)
  return [`## Last time: ${last.title}`, gist, ...(steps.length > 0 ? [steps.join('\n')] : [])]
}
