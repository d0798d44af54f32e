import type { AccountRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** The customers that a text names, by the first word of their name. A recogniser may write that as two. */
export function accountsNamedIn(records: Records, text: string): AccountRecord[] {
  const words = text.toLowerCase().split(/[^\p{L}]+/u)
  const names = new Set([...words, ...words.slice(1).map((word, index) => `${words[index]}${word}`)])
  return records
    .of('account')
    .all()
    .filter(({ display_name }) => names.has(display_name.toLowerCase().split(' ')[0] ?? ''))
}

/** Links a call that nobody planned to the customers in its title, unless somebody has unlinked them. */
export function linkByTitle(records: Records, meetingId: string): void {
  const meeting = records.of('meeting').get(meetingId)
  if (!meeting || meeting.account_id_list.length > 0) return
  const suggestions = records.of('suggestion')
  const named = accountsNamedIn(records, meeting.title).map(({ id }) => ({ id: `${meetingId}/${id}`, record_id: id }))
  const links = named.filter(({ id }) => suggestions.get(id)?.status !== 'REJECTED')
  for (const link of links) suggestions.put({ ...link, meeting_id: meetingId, object_name: 'account', status: 'ACCEPTED' })
  records.of('meeting').change(meetingId, { account_id_list: links.map(({ record_id }) => record_id) })
}
