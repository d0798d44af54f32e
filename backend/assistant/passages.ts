import { accountsNamedIn } from '../crm/named-accounts.ts'
import { fitFor } from '../language/subjects.ts'
import { readText } from '../language/read-text.ts'
import { sentencesIn, type Sentence } from '../language/sentences.ts'
import { plain } from '../meetings/cited-view.ts'
import { noteOfMeeting } from '../meetings/new-meeting.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import { spokenIn } from '../meetings/transcript.ts'
import { SUMMARY_TEMPLATE_ID } from '../meetings/write-summary.ts'
import { readViewLines } from '../notes/view-lines.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { hear } from './meeting-answers.ts'
import { isWithin, periodIn } from './period.ts'
import type { Chunks, Line } from './reply.ts'
import type { Request } from './request.ts'
import { datedMeetingLink } from './wording.ts'

const MAX_PASSAGES = 6
/** Words of the asking, not of what is asked about. */
const ASKING_WORD =
  /^(find|search|mention|discuss|talk|speak|hear|anyone|anybody|anything|note|transcript|passage|customer|buyer|client|meeting|meet|call|deal|last|next|happen|like|today)$/

interface Passage {
  meeting: MeetingRecord
  said?: Sentence
  fit: number
  line: () => Line[]
}

/** So many of each meeting, where several are asked about. */
const MAX_PASSAGES_OF_EACH = 2

/** For what no other skill takes: quotes what was said or noted that fits the question best. Rules as plain as these never deny. */
export function* findPassages(request: Request): Chunks {
  const { reply, isQuick, namedAccounts, namedContacts } = request
  const named = [...namedAccounts, ...namedContacts].map(({ display_name }) => display_name)
  const names = readText(named.join(' ')).flatMap((name) => name.words)
  const question = plainly(request.text)
  const asked = readText(question).flatMap((one) => one.words.map((word) => word.replace(/'s$/, '')))
  const telling = asked.filter((word) => !ASKING_WORD.test(word))
  const words = telling.filter((word) => !names.includes(word))
  const { places, isOfSeveral, name: where, supposed } = placesFor(request)
  const search = (fitOf: (said: Sentence) => number) => {
    const passagesIn = (one: MeetingRecord) => passagesOf(request, one, fitOf)
    const bestIn = (one: MeetingRecord) => bestOf(passagesIn(one)).slice(0, MAX_PASSAGES_OF_EACH)
    const bestAt = (place: MeetingRecord[]) => {
      const all = place.flatMap(isOfSeveral ? bestIn : passagesIn)
      const expected = all.filter((passage) => passage.meeting === supposed)
      return bestOf(closenessOf(expected) === closenessOf(all) ? expected : all)
    }
    return places.map(bestAt).find((best) => best.length > 0)
  }
  const sure = search(fitFor(question, words))
  const found = sure ?? search(fitFor(question, telling, true)) ?? []

  if (!isQuick && words.length > 0) yield* reply.step('meeting_semantic_search', { query: words.join(' ') }, { passages: found.length })
  if (found.length === 0) {
    return yield* reply.say(
      `My plain rules found nothing on that in ${where}, but it may have been said in other words. Ask "What can you do?" to see what else I know.`
    )
  }
  const closestFirst = found.toSorted((one, other) => other.fit - one.fit)
  const lines = [...new Set(closestFirst.map((passage) => passage.meeting))].flatMap((one) => [
    `From ${isQuick ? 'this meeting' : datedMeetingLink(one)}:`,
    found.filter((passage) => passage.meeting === one).flatMap(({ line }) => line())
  ])
  yield* reply.say(sure ? 'I can only quote. This comes closest:' : 'I found no plain answer. This comes closest:', ...lines)
}

interface Places {
  /** The nearest first. */
  places: MeetingRecord[][]
  isOfSeveral: boolean
  name: string
  /** Most likely asked about, unless another one comes closer. */
  supposed?: MeetingRecord | undefined
}

/** Where to look. */
function placesFor(request: Request): Places {
  const { isQuick, text, meeting, openMeeting, meetings, namedAccounts } = request
  const isOfSeveral = !isQuick && namedAccounts.length === 0 && /\b(customers|clients|buyers|accounts|companies)\b/i.test(text)
  // "What should I do today?" is not about what was said today.
  const period = isOfSeveral || (!openMeeting && /\bdid\b/i.test(text)) ? periodIn(text) : undefined
  if (period) {
    const held = meetings.filter((one) => isWithin(period, startOfMeeting(one)))
    return { places: [held], isOfSeveral, name: `what was said ${period.name}` }
  }
  if (isOfSeveral) return { places: [meetings], isOfSeveral, name: 'your transcripts and notes' }
  const isNamed = openMeeting !== undefined || /\b(last|this) (call|meeting)\b/i.test(text)
  const places = [
    openMeeting && isTalkedAbout(request, openMeeting) ? [openMeeting] : [],
    meeting && isNamed ? [meeting] : [],
    namedAccounts.length > 0 ? request.heldMeetings : [],
    // What other customers said is no answer on the page of a meeting.
    openMeeting ? [] : meetings
  ]
  return { places, isOfSeveral, name: openMeeting ? 'this meeting' : 'your transcripts and notes', supposed: meeting }
}

/** The team talks about its customers among itself too, and one of them can have the name of somebody else's contact. */
function isTalkedAbout({ records, namedAccounts, namedContacts }: Request, meeting: MeetingRecord): boolean {
  const said = spokenIn(records, meeting)
    .map(({ text }) => text)
    .join(' ')
  const words = said.toLowerCase().split(/\W+/)
  return (
    accountsNamedIn(records, said).some((account) => namedAccounts.includes(account)) ||
    namedContacts.some(({ first_name }) => first_name !== null && words.includes(first_name.toLowerCase()))
  )
}

/** "What do I have to send?" asks for a promise, and "When do they want to start?" for the start. */
function plainly(question: string): string {
  return question
    .replace(/\b(do|should|must) i\b( (have|need) to\b)?/i, 'did I promise to')
    .replaceAll(/\b(want|like|need|have) to\b/gi, '')
}

const closenessOf = (passages: Passage[]) => passages.reduce((most, { fit }) => Math.max(most, fit), 0)

/** In the order in which they were said. A question is quoted with its reply. */
function bestOf(passages: Passage[]): Passage[] {
  const ranked = passages.toSorted((one, other) => other.fit - one.fit)
  const best = ranked.filter(({ fit }) => fit > ranked[0]!.fit / 2).slice(0, MAX_PASSAGES)
  return passages.filter((passage) => best.includes(passage) && !best.some(({ said }) => said && said === passage.said?.asked))
}

function passagesOf({ records, text, turn }: Request, meeting: MeetingRecord, fitOf: (said: Sentence) => number): Passage[] {
  const { sentences, quotes } = hear(records, meeting)
  // In a meeting of the team alone, everybody's words count like those of the other side.
  const isInternal = !sentences.some(({ isBuyer }) => isBuyer)
  // "What did I promise?", "What did Rob say?" and "What do they need?" ask for the words of certain people.
  const [, subject = ''] = /\b(?:do|does|did|should|has|have) (\w+)/i.exec(text.toLowerCase()) ?? []
  const name = subject === 'i' ? turn.user.display_name : subject
  const isNamed = ({ speaker }: Sentence) => !!speaker && [speaker, ...speaker.toLowerCase().split(' ')].includes(name)
  const isTheirs = ({ isBuyer, asked }: Sentence) => (isBuyer || asked?.isBuyer) && /\b(customers?|clients?|buyers?|they)\b/i.test(text)
  const isMeant = subject === 'i' ? isNamed : [isNamed, isTheirs].find((rule) => sentences.some(rule))
  const spoken = sentences
    .filter((said) => !isMeant || isMeant(said))
    .map((said) => ({ meeting, said, fit: fitOf(isInternal ? { ...said, isBuyer: true } : said), line: () => quotes([said]) }))
  const typed = (isMeant ? [] : notedIn(records, meeting)).map((line) => {
    const noted = { id: '', speaker: null, text: line, startMs: 0, endMs: 0, recordingId: '', isBuyer: true }
    return { meeting, fit: Math.max(0, ...sentencesIn([noted]).map(fitOf)), line: () => [`- From the notes: ${plain(line)}`] }
  })
  return [...spoken, ...typed].filter(({ fit }) => fit > 0)
}

/** The lines of a meeting's notes and preparation. The summary only repeats the transcript. */
function notedIn(records: Records, meeting: MeetingRecord): string[] {
  const note = noteOfMeeting(records, meeting.id)
  const views = note ? records.of('note_view').having('note_id', note.id) : []
  return views.flatMap(({ id, template_id }) => (template_id === SUMMARY_TEMPLATE_ID ? [] : readViewLines(records, id)))
}
