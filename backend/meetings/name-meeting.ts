import { capitalised, joinNames, sentencesIn } from '../language/sentences.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { startOfMeeting } from './start-of-meeting.ts'
import { spokenIn } from './transcript.ts'
import { typedIn } from './typed-notes.ts'

export const UNTITLED = 'Untitled meeting'

const MAX_TITLE_LENGTH = 60
const GREETING = /^(hi|hello|hey|good (morning|afternoon|evening)|welcome)\b/i

/** Gives a meeting without a title one from its customer, its notes or its speakers, once nobody records it or writes in it any more. */
export function nameMeeting(records: Records, meetingId: string): void {
  const meeting = records.of('meeting').get(meetingId)
  const isBeingRecorded = records.of('local_session').find(({ meeting_id, status }) => meeting_id === meetingId && status === 'RECORDING')
  if (meeting?.title !== UNTITLED || isBeingRecorded) return
  const title = titleFor(records, meeting)
  if (title) records.of('meeting').change(meetingId, { title, updated_at: new Date().toISOString() })
}

/** The title of a meeting that tells nothing of what the team thinks of it. */
export function dayTitleOf(meeting: MeetingRecord): string {
  return `Call on ${new Date(startOfMeeting(meeting)).toLocaleDateString('en', { month: 'long', day: 'numeric' })}`
}

/** A lone word, such as a name in the notes, says too little for a title. */
export function titleFor(records: Records, meeting: MeetingRecord): string | undefined {
  const customers = meeting.account_id_list.flatMap((id) => records.of('account').get(id)?.display_name ?? [])
  if (customers.length > 0) return `Call with ${joinNames(customers)}`
  const [line] = typedIn(records, meeting.id).map(asTitle)
  if (line && /\S\s+\S/.test(line)) return line
  const names = othersIn(records, meeting)
  if (names.length > 0) return `Call with ${joinNames(names)}`
  return line && `Notes: ${line}`
}

/** Those who spoke beside the meeting's owner, else those whom the team greeted. */
function othersIn(records: Records, meeting: MeetingRecord): string[] {
  const transcript = spokenIn(records, meeting)
  const owner = records.of('user').get(meeting.owner_user_id ?? '')?.display_name
  const speakers = transcript.flatMap(({ speaker }) => (speaker && speaker !== owner ? speaker : []))
  if (speakers.length > 0) return [...new Set(speakers)]
  const greeting = sentencesIn(transcript).find(({ isBuyer, text }) => !isBuyer && GREETING.test(text))
  // "Hi Jordan, this is Mara."
  const isOwner = (name: string) => name.split(' ').some((word) => owner?.toLowerCase().split(' ').includes(word.toLowerCase()))
  return greeting?.people.filter((name) => !isOwner(name)).map(capitalised) ?? []
}

function asTitle(line: string): string {
  // Notes have an emoji as its name, ":tada:".
  const words = line.replace(/\s*(?<!\w):[\w+-]+:/g, '').trim() || line
  const title = capitalised(words.replace(/[\s:.,;]+$/, ''))
  return title.length <= MAX_TITLE_LENGTH ? title : `${title.slice(0, MAX_TITLE_LENGTH).replace(/\s+\S*$/, '')} …`
}
