import { joinNames, summarise, type Said, type Summary } from '../summary/summarise.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { addNoteView, noteOfMeeting } from './new-meeting.ts'
import { spokenIn } from './transcript.ts'

export const UNTITLED = 'Untitled meeting'

/** By this template the app finds the summary among the documents of a note. */
export const SUMMARY_TEMPLATE_ID = 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa'

/** Writes a meeting's summary into its note, gives it a title if it has none, and keeps what stands behind each point. */
export function writeSummary(records: Records, meeting: MeetingRecord): void {
  const note = noteOfMeeting(records, meeting.id)
  if (!note) return
  const summary = summarise(spokenIn(records, meeting))
  const title = meeting.title === UNTITLED && summary.title ? summary.title : meeting.title
  records.of('meeting').change(meeting.id, { title, updated_at: new Date().toISOString() })

  const views = records.of('note_view')
  const old = views.find(({ note_id, template_id }) => note_id === note.id && template_id === SUMMARY_TEMPLATE_ID)
  const view = old ?? addNoteView(records, { note_id: note.id, view_name: 'Summary', template_id: SUMMARY_TEMPLATE_ID })
  const now = new Date().toISOString()
  views.change(view.id, { content: toMarkdown(summary), content_updated_at: now, updated_at: now, current_history_id: crypto.randomUUID() })

  for (const { id, for_object_id } of records.of('citation').all()) if (for_object_id === view.id) records.of('citation').delete(id)
  for (const [index, said] of citedIn(summary).entries()) {
    records.of('citation').put({
      id: crypto.randomUUID(),
      for_object_id: view.id,
      source_id: meeting.id,
      metadata: {
        type: 'meeting_summary',
        citation_number: index + 1,
        meeting_title: title,
        source_text: [{ speaker: said.speaker, text: said.text, start_timestamp: said.startMs }]
      }
    })
  }
}

/** The summary as text. The number behind a point is that of its citation. */
function toMarkdown(summary: Summary): string {
  const numbers = new Map(citedIn(summary).map((said, index) => [said, index + 1]))
  const list = (heading: string, points: Said[]) =>
    points.length > 0 ? [`## ${heading}`, points.map((said) => `- ${quote(said)} [${numbers.get(said)}]`).join('\n')] : []
  const people = summary.speakers.length > 0 ? [`**Spoke:** ${joinNames(summary.speakers)}`] : []
  return [...people, ...list('Key points', summary.keyPoints), ...list('Next steps', summary.nextSteps)].join('\n\n')
}

function citedIn({ keyPoints, nextSteps }: Summary): Said[] {
  return [...keyPoints, ...nextSteps]
}

function quote({ speaker, text }: Said): string {
  return speaker ? `**${speaker}:** ${text}` : text
}
