import { plain } from '../meetings/cited-view.ts'
import { noteOfMeeting } from '../meetings/new-meeting.ts'
import { spokenIn } from '../meetings/transcript.ts'
import { SUMMARY_TEMPLATE_ID } from '../meetings/write-summary.ts'
import { readViewLines } from '../notes/view-lines.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { contentWords, stem } from '../language/topics.ts'
import { quote, type Chunks, type Line } from './reply.ts'
import type { Request } from './request.ts'
import { datedMeetingLink } from './wording.ts'

const MAX_PASSAGES = 6
/** They belong to the asking, not to what is asked about. */
const ASKING_WORDS = new Set([
  'find',
  'search',
  'mention',
  'mentioned',
  'discuss',
  'discussed',
  'anyone',
  'anybody',
  'note',
  'transcript',
  'passage',
  'customer',
  'meeting',
  'call'
])

interface Passage {
  meeting: MeetingRecord
  line: Line
  text: string
  speaker: string
  isBuyer: boolean
}

/** For what no other skill takes: quotes what was said or noted about its words, or admits that there is nothing. */
export function* findPassages(request: Request): Chunks {
  const { reply, records, isQuick, namedAccounts, openMeeting } = request
  const customerWords = stemsOf(namedAccounts.map(({ display_name }) => display_name).join(' '))
  const asked = stemsOf(request.text).filter((word) => !ASKING_WORDS.has(word))
  const words = asked.length > customerWords.length ? asked.filter((word) => !customerWords.includes(word)) : asked
  const ofCustomers = request.meetings.filter(({ account_id_list }) => namedAccounts.some(({ id }) => account_id_list.includes(id)))
  const isCustomerMeant = /\b(customers?|clients?|buyers?|they) (say|said|mention)/i.test(request.text)
  // The nearest place first: the customer who is named, the open meeting, then everything.
  const places = [ofCustomers, openMeeting ? [openMeeting] : [], request.meetings]
  const found =
    places
      .map((meetings) =>
        bestOf(
          meetings.flatMap((meeting) => passagesOf(records, meeting)).filter(({ isBuyer }) => isBuyer || !isCustomerMeant),
          words
        )
      )
      .find((best) => best.length > 0) ?? []

  if (!isQuick && words.length > 0) yield* reply.step('meeting_semantic_search', { query: words.join(' ') }, { passages: found.length })
  if (found.length === 0) {
    const where = isQuick ? 'this meeting' : 'your transcripts and notes'
    if (isCustomerMeant) return yield* reply.say(`I found nothing that a customer said about it in ${where}.`)
    const admission = `I did not understand that, and found nothing about it in ${where}.`
    return yield* reply.say(`${admission} I work by plain rules, without a language model. Ask "What can you do?" to see them.`)
  }
  const meetings = [...new Set(found.map(({ meeting }) => meeting))]
  const linesOf = (meeting: MeetingRecord) => found.filter((passage) => passage.meeting === meeting).map(({ line }) => line)
  yield* reply.say(...meetings.flatMap((meeting) => [`In ${isQuick ? 'this meeting' : datedMeetingLink(meeting)}:`, linesOf(meeting)]))
}

/** Those with the most of the words, which must be more than a third of them. Naming a speaker helps, but is not enough. */
function bestOf(passages: Passage[], words: string[]): Passage[] {
  const scores = passages.map(({ text, speaker }) => {
    const [said, name] = [stemsOf(text), stemsOf(speaker)]
    const hits = words.filter((word) => said.includes(word) || name.includes(word))
    const isAboutSpeakerOnly = words.every((word) => name.includes(word))
    return isAboutSpeakerOnly || hits.some((word) => said.includes(word)) ? hits.length : 0
  })
  const best = scores.reduce((most, score) => Math.max(most, score), 0)
  return best > words.length / 3 ? passages.filter((_, place) => scores[place] === best).slice(0, MAX_PASSAGES) : []
}

function passagesOf(records: Records, meeting: MeetingRecord): Passage[] {
  const transcript = spokenIn(records, meeting)
  const spoken = transcript.map((said) => ({
    meeting,
    text: said.text,
    speaker: said.speaker ?? '',
    isBuyer: said.isBuyer,
    get line() {
      return quote(said, meeting, transcript)
    }
  }))
  const noted = notedIn(records, meeting).map((text) => ({
    meeting,
    text,
    speaker: '',
    isBuyer: false,
    line: `- From the notes: ${plain(text)}`
  }))
  return [...spoken, ...noted]
}

/** The lines of a meeting's notes and preparation. The summary only repeats the transcript. */
function notedIn(records: Records, meeting: MeetingRecord): string[] {
  const note = noteOfMeeting(records, meeting.id)
  const views = records.of('note_view').all()
  return views.flatMap(({ id, note_id, template_id }) =>
    note_id === note?.id && template_id !== SUMMARY_TEMPLATE_ID ? readViewLines(records, id) : []
  )
}

function stemsOf(text: string): string[] {
  // "pricing" is to find "price".
  return [
    ...new Set(
      contentWords(text)
        .map((word) => stem(word.replace(/'s$/, '')))
        .map((word) => (ASKING_WORDS.has(word) ? word : word.replace(/(?<=\w{4})(ing|ed|e)$/, '')))
    )
  ]
}
