import { linkByTitle } from '../crm/named-accounts.ts'
import { alone, sentencesIn, type Said, type Sentence } from '../language/sentences.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { summarise } from '../summary/summarise.ts'
import { placeOf, plain, point, quotedIdsOf, section, writeCitedView } from './cited-view.ts'
import { dayTitleOf, nameMeeting, UNTITLED } from './name-meeting.ts'
import { noteOfMeeting } from './new-meeting.ts'
import { spokenIn } from './transcript.ts'
import { typedIn } from './typed-notes.ts'

/** By this template the app finds the summary among the documents of a note. */
export const SUMMARY_TEMPLATE_ID = 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa'

const MAX_LITTLE = 5

/** Writes a meeting's summary into its note, gives it a title if it has none, and keeps what stands behind each point. */
export function writeSummary(records: Records, { id }: MeetingRecord): void {
  const note = noteOfMeeting(records, id)
  if (!note) return
  nameMeeting(records, id)
  const meeting = records.of('meeting').get(id)!
  const title = meeting.title === UNTITLED ? dayTitleOf(meeting) : meeting.title
  records.of('meeting').change(id, { title, updated_at: new Date().toISOString() })
  linkByTitle(records, id)

  const transcript = spokenIn(records, meeting)
  const { markdown, cited } = quotesFrom(transcript, typedIn(records, id))
  const citations = cited.map((said) => ({
    source_id: id,
    quoted_ids: quotedIdsOf(said),
    metadata: { type: 'meeting_summary', meeting_title: title, source_text: placeOf(said, transcript) }
  }))
  const view = { note_id: note.id, view_name: 'Summary', template_id: SUMMARY_TEMPLATE_ID }
  writeCitedView(records, view, markdown, citations)
}

/** A summary as Markdown, with a numbered reference to each sentence that it quotes. */
export function quotesFrom(transcript: Said[], notes: string[]): { markdown: string; cited: Sentence[] } {
  const sentences = sentencesIn(transcript)
  const { keyPoints, questions, nextSteps, others } = summarise(sentences)
  const told = [...keyPoints, ...questions, ...nextSteps, ...others]
  const little = told.length > 0 ? [] : sentences.slice(0, MAX_LITTLE).map(alone)
  const cited = [...told, ...little]
  const quotes = (said: Sentence[]) => said.map((one) => `${point(one)} [${cited.indexOf(one) + 1}]`)
  const sections = [
    ...section('Key points', quotes(keyPoints)),
    ...section('What was asked', quotes(questions)),
    ...section('Next steps', quotes(nextSteps)),
    ...section('From the notes', notes.map(plain)),
    ...section('From the call', quotes(others)),
    ...section('What little was said', quotes(little))
  ]
  // The app takes an empty summary for none, and would go on waiting.
  if (told.length + notes.length === 0) sections.unshift('Nothing was said that a summary could quote.')
  return { markdown: sections.join('\n\n'), cited }
}
