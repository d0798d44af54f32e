import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** The names that will be spoken in a meeting, for the speech recogniser. */
export function hintWordsFor(records: Records, meeting: MeetingRecord): string[] {
  const users = meeting.invitee_user_id_list.flatMap((id) => records.of('user').get(id)?.display_name ?? [])
  const contacts = meeting.invitee_contact_id_list.flatMap((id) => records.of('contact').get(id)?.display_name ?? [])
  const accounts = meeting.account_id_list.flatMap((id) => records.of('account').get(id)?.display_name ?? [])
  return [...new Set([...accounts, ...contacts, ...users])]
}
