/*
 * Writes the preparation for a meeting from the stored contacts, deals and earlier transcripts.
 * Three helpers each give blocks of markdown, which prepare joins, writes into a document of the
 * meeting's note and stores as the preparation under the meeting's id. The quotes from the last
 * meeting carry numbers that point into a list of sources, so text and sources must keep the same
 * order on their way.
 */
import { sentencesIn, type Sentence } from '../language/sentences.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { summarise } from '../summary/summarise.ts'
import { placeOf, plain, point, quotedIdsOf, section, writeCitedView, type Source } from './cited-view.ts'
import { noteOfMeeting } from './new-meeting.ts'
import { spokenIn } from './transcript.ts'

/** The app finds the preparation among the documents of a note by this name. */
const PREP_VIEW_NAME = 'Pre-Meeting Prep'

/** Writes what the team knows before a meeting: who comes, the deals, and what was said and agreed the last time. */
export function prepare(records: Records, meeting: MeetingRecord): void {
  const lastTime = lastTimeOf(records, meeting)
  // Relies on each part giving no block at all when it has nothing to tell. A heading alone would
  // make the text non-empty, and the preparation would not be skipped.
  const markdown = [...peopleSection(records, meeting), ...dealSection(records, meeting), ...lastTime.sections].join('\n\n')
  if (!markdown) {
    const error_message = 'Nobody from outside the company is invited, so there is nothing to prepare.'
    records.of('pre_meeting_prep').put({ id: meeting.id, status: 'SKIPPED', content: null, error_message })
    return
  }
  const note = noteOfMeeting(records, meeting.id)
  // The text that comes back is used further on, not the markdown that went in. Without a note
  // there is no document to write, and the preparation is still stored.
  const text = note ? writeCitedView(records, { note_id: note.id, view_name: PREP_VIEW_NAME }, markdown, lastTime.sources) : markdown
  // Outside the note, a reference is an element of its own.
  const content = text.replaceAll(/\[(\d+)\]/g, '<span data-type="citation-ref" data-citation-number="$1">$&</span>')
  // By now a "[2]" in the text is wrapped in an element that bears the number 2 and still shows
  // "[2]".
  records.of('pre_meeting_prep').put({ id: meeting.id, status: 'COMPLETED', content, error_message: null })
}

function peopleSection(records: Records, meeting: MeetingRecord): string[] {
  // An id without a contact adds nobody, instead of failing the whole preparation.
  const contacts = meeting.invitee_contact_id_list.flatMap((id) => records.of('contact').get(id) ?? [])
  const people = contacts.map(({ display_name, job_title, account_id }) => {
    const account = account_id === null ? undefined : records.of('account').get(account_id)
    return `**${plain(display_name)}**${plain(`${job_title ? `, ${job_title}` : ''}${account ? ` at ${account.display_name}` : ''}`)}`
  })
  return section('Who you are meeting', people)
}

function dealSection(records: Records, meeting: MeetingRecord): string[] {
  const deals = records.of('pipeline').all()
  // A deal belongs here if it is linked to the meeting itself or to one of the meeting's
  // customers.
  const open = deals.filter(({ id, account_id }) => meeting.pipeline_id_list.includes(id) || meeting.account_id_list.includes(account_id))
  const lines = open.map(({ display_name, amount, expected_close_date }) => {
    // With a time but no zone the date is read as local. The bare date would be read as UTC and
    // show the day before, wherever the clock is behind it.
    const day = new Date(`${expected_close_date}T00:00`).toLocaleDateString('en', { month: 'long', day: 'numeric' })
    return `**${plain(display_name)}**: €${amount.toLocaleString('en')}, expected to close on ${day}`
  })
  return section('Open deals', lines)
}

/** The latest earlier meeting with the same customer. A private one is nobody else's to quote. */
function lastTimeOf(records: Records, meeting: MeetingRecord): { sections: string[]; sources: Source[] } {
  // A missing time parses to NaN, and no comparison with that is true. So a meeting that never
  // began is not an earlier one, and a meeting without any time of its own has no last time. The
  // strict comparison also keeps a meeting from being its own predecessor.
  const isEarlier = (one: MeetingRecord) =>
    one.has_transcript &&
    !one.is_private &&
    Date.parse(one.started_at ?? '') < Date.parse(meeting.started_at ?? meeting.starts_at ?? '') &&
    one.account_id_list.some((id) => meeting.account_id_list.includes(id))
  const earlier = records.of('meeting').all().filter(isEarlier)
  // Latest first, which works on the text because ISO times of one form sort like the times
  // themselves. The filter made a new array, so sorting it leaves the stored order alone.
  const [last] = earlier.sort((one, other) => (other.started_at ?? '').localeCompare(one.started_at ?? ''))
  if (!last) return { sections: [], sources: [] }

  const transcript = spokenIn(records, last)
  const { keyPoints, nextSteps } = summarise(sentencesIn(transcript))
  // The order of this list gives the numbers. With three key points and two next steps, the steps
  // are cited as 4 and 5, and the sources below are made from the same list in the same order.
  const cited = [...keyPoints, ...nextSteps]
  // Looks for the very same object, not for equal text. A sentence that is both a key point and a
  // next step gets the number of its first place both times.
  const points = (said: Sentence[]) => said.map((one) => `${point(one)} [${cited.indexOf(one) + 1}]`)
  return {
    sections: [
      `## Last time: ${plain(last.title)}`,
      ...section('What was said', points(keyPoints)),
      ...section('To follow up', points(nextSteps))
    ],
    sources: cited.map((said) => ({
      source_id: last.id,
      quoted_ids: quotedIdsOf(said),
      metadata: { type: 'meeting_chat', meeting_id: last.id, meeting_title: last.title, source_text: placeOf(said, transcript) }
    }))
  }
}
