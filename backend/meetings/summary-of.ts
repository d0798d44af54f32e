import { accountsNamedIn } from '../crm/named-accounts.ts'
import type { Said } from '../language/sentences.ts'
import { readViewLines } from '../notes/view-lines.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { summarise, type Summary } from '../summary/summarise.ts'
import { noteOfMeeting } from './new-meeting.ts'

/** Sums up what was said in a meeting, with what was typed meanwhile and whom it was about. */
export function summaryOf(records: Records, meeting: MeetingRecord, transcript: Said[]): Summary {
  const notes = typedIn(records, meeting.id)
  const linked = meeting.account_id_list.flatMap((id) => records.of('account').get(id) ?? [])
  const words = [...notes, ...transcript.map(({ text }) => text)].join('. ')
  const accounts = linked.length > 0 ? linked : accountsNamedIn(records, words)
  return summarise(transcript, { notes, accounts: accounts.map(({ display_name }) => display_name) })
}

/** The lines of the document in which people write during a meeting. */
export function typedIn(records: Records, meetingId: string): string[] {
  const note = noteOfMeeting(records, meetingId)
  const view = records.of('note_view').find(({ note_id, is_default }) => note_id === note?.id && is_default === true)
  return view ? readViewLines(records, view.id) : []
}
