import type { Records } from '../storage/records.ts'
import { titleOf } from '../summary/summarise.ts'
import { typedIn } from './summary-of.ts'
import { UNTITLED } from './write-summary.ts'

/** Gives a meeting without a title that of its notes, once nobody records it or writes in them any more. */
export function nameByNotes(records: Records, meetingId: string): void {
  const meetings = records.of('meeting')
  const isBeingRecorded = records.of('local_session').find(({ meeting_id, status }) => meeting_id === meetingId && status === 'RECORDING')
  if (meetings.get(meetingId)?.title !== UNTITLED || isBeingRecorded) return
  const notes = typedIn(records, meetingId)
  if (notes.length > 0) meetings.change(meetingId, { title: titleOf({ notes, accounts: [] }), updated_at: new Date().toISOString() })
}
