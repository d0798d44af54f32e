import { linkByTitle } from '../crm/named-accounts.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { titleOf } from '../summary/summarise.ts'
import { placeOf, plain, point, section, writeCitedView } from './cited-view.ts'
import { noteOfMeeting } from './new-meeting.ts'
import { summaryOf } from './summary-of.ts'
import { spokenIn } from './transcript.ts'

export const UNTITLED = 'Untitled meeting'

/** By this template the app finds the summary among the documents of a note. */
export const SUMMARY_TEMPLATE_ID = 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa'

/** Writes a meeting's summary into its note, gives it a title if it has none, and keeps what stands behind each point. */
export function writeSummary(records: Records, meeting: MeetingRecord): void {
  const note = noteOfMeeting(records, meeting.id)
  if (!note) return
  const transcript = spokenIn(records, meeting)
  const summary = summaryOf(records, meeting, transcript)
  const title = meeting.title === UNTITLED && summary.title ? summary.title : meeting.title
  records.of('meeting').change(meeting.id, { title, updated_at: new Date().toISOString() })
  linkByTitle(records, meeting.id)

  const said = [...summary.keyPoints, ...summary.nextSteps].map((one) => ({ point: one, source_text: placeOf(one, transcript) }))
  const noted = summary.noted
    .filter((text) => titleOf({ notes: [text], accounts: [] }) !== title)
    .map((text) => ({
      point: { speaker: null, text },
      source_text: [{ speaker: 'Notes', text, start_timestamp: 0, line: 0 }]
    }))
  const lines = [...said, ...noted].map(({ point: one }, index) => `${point(one)} [${index + 1}]`)
  const [stepsStart, notesStart] = [summary.keyPoints.length, said.length]
  const markdown = [
    plain(summary.gist),
    ...section('Key points', lines.slice(0, stepsStart)),
    ...section('Next steps', lines.slice(stepsStart, notesStart)),
    ...section('From the notes', lines.slice(notesStart))
  ]
  const citations = [...said, ...noted].map(({ source_text }) => ({
    source_id: meeting.id,
    metadata: { type: 'meeting_summary', meeting_title: title, source_text }
  }))
  const view = { note_id: note.id, view_name: 'Summary', template_id: SUMMARY_TEMPLATE_ID }
  writeCitedView(records, view, markdown.join('\n\n'), citations)
}
