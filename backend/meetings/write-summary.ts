import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import type { KeyPoint } from '../summary/key-points.ts'
import type { Summary } from '../summary/summarise.ts'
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

  const sources = [...summary.keyPoints, ...summary.nextSteps]
  const citations = sources.map((said) => ({
    source_id: meeting.id,
    metadata: { type: 'meeting_summary', meeting_title: title, source_text: placeOf(said, transcript) }
  }))
  const view = { note_id: note.id, view_name: 'Summary', template_id: SUMMARY_TEMPLATE_ID }
  writeCitedView(records, view, toMarkdown(summary, sources), citations)
}

function toMarkdown({ gist, keyPoints, nextSteps }: Summary, sources: KeyPoint[]): string {
  const points = (said: KeyPoint[]) => said.map((one) => `${point(one)} [${sources.indexOf(one) + 1}]`)
  return [plain(gist), ...section('Key points', points(keyPoints)), ...section('Next steps', points(nextSteps))].join('\n\n')
}
