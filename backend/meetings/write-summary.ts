import { linkByTitle } from '../crm/named-accounts.ts'
import type { Sentence } from '../language/sentences.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { summarise } from '../summary/summarise.ts'
import { placeOf, plain, point, section, writeCitedView } from './cited-view.ts'
import { nameMeeting, UNTITLED } from './name-meeting.ts'
import { noteOfMeeting } from './new-meeting.ts'
import { spokenIn } from './transcript.ts'
import { typedIn } from './typed-notes.ts'

/** By this template the app finds the summary among the documents of a note. */
export const SUMMARY_TEMPLATE_ID = 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa'

const NOTES_HEADING = 'From the notes'

/** Writes a meeting's summary into its note, gives it a title if it has none, and keeps what stands behind each point. */
export function writeSummary(records: Records, { id }: MeetingRecord): void {
  const note = noteOfMeeting(records, id)
  if (!note) return
  nameMeeting(records, id)
  const meeting = records.of('meeting').get(id)!
  const day = new Date(meeting.started_at ?? meeting.created_at).toLocaleDateString('en', { month: 'long', day: 'numeric' })
  const title = meeting.title === UNTITLED ? `Call on ${day}` : meeting.title
  records.of('meeting').change(id, { title, updated_at: new Date().toISOString() })
  linkByTitle(records, id)

  const transcript = spokenIn(records, meeting)
  const { keyPoints, questions, nextSteps, others } = summarise(transcript)
  const cited = [...keyPoints, ...questions, ...nextSteps, ...others]
  const quotes = (said: Sentence[]) => said.map((one) => `${point(one)} [${cited.indexOf(one) + 1}]`)
  const markdown = [
    ...section('Key points', quotes(keyPoints)),
    ...section('What was asked', quotes(questions)),
    ...section('Next steps', quotes(nextSteps)),
    ...section(NOTES_HEADING, typedIn(records, id).map(plain)),
    ...section('Also said', quotes(others))
  ]
  const citations = cited.map((said) => ({
    source_id: id,
    metadata: { type: 'meeting_summary', meeting_title: title, source_text: placeOf(said, transcript) }
  }))
  const view = { note_id: note.id, view_name: 'Summary', template_id: SUMMARY_TEMPLATE_ID }
  writeCitedView(records, view, markdown.join('\n\n'), citations)
}

/** A summary for people outside the team: what was typed was not meant for them. */
export function withoutNotes(summary: string): string {
  return summary.replace(new RegExp(`^## ${NOTES_HEADING}$[^]*?(?=^## |(?![^]))`, 'm'), '')
}
