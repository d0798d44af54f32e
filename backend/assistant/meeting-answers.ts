import { html } from 'hono/html'
import { plain } from '../meetings/cited-view.ts'
import { summaryOf } from '../meetings/summary-of.ts'
import { spokenIn } from '../meetings/transcript.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { joinNames, splitSentences, type Said } from '../language/sentences.ts'
import { topicsOf } from '../language/topics.ts'
import type { KeyPoint } from '../summary/key-points.ts'
import type { Summary } from '../summary/summarise.ts'
import { headed, quote, type Chunks, type Line } from './reply.ts'
import { isWithin, periodIn } from './period.ts'
import { startOf, type Request } from './request.ts'
import { counted, datedMeetingLink } from './wording.ts'

const MAX_QUOTES = 5
const MAX_NEWS = 3
const DECISION = /\b(agreed|decided|deal|(that|it|\w+day) works|works for (me|us)|is fine|we can do|go ahead|we will)\b/i
const CONCERN = /\b(concern|worr|need|matters?|important|must|miss|headache|problem|budget|can't|cannot|have to|has to|would like|want)/i

interface Heard {
  meeting: MeetingRecord
  transcript: Said[]
  summary: Summary
  /** The meeting as a reply names it. */
  name: string
  quotes: (said: KeyPoint[]) => Line[]
}

/** A skill that works on the transcript of the meeting that is meant, and says so when there is none. */
function aboutMeeting(answer: (heard: Heard, request: Request) => Chunks): (request: Request, meeting?: MeetingRecord) => Chunks {
  return function* (request, meeting = request.meeting) {
    const { reply, isQuick, records } = request
    if (!meeting) return yield* reply.say('I found no recorded meeting that fits. Open a meeting, or name a customer.')
    const transcript = spokenIn(records, meeting)
    const name = isQuick ? 'this meeting' : datedMeetingLink(meeting)
    if (!isQuick) yield* reply.step('get_meeting_transcripts', { meeting_ids: [meeting.id] }, { sentences: transcript.length })
    if (transcript.length === 0) return yield* reply.say(`Nothing has been transcribed in ${name} yet, so I have nothing to go on.`)
    const summary = summaryOf(records, meeting, transcript)
    yield* answer({ meeting, transcript, summary, name, quotes: (said) => said.map((one) => quote(one, meeting, transcript)) }, request)
  }
}

/** One meeting, or in short each of a day or week that the text names. */
export function* summariseMeetings(request: Request): Chunks {
  const { reply, records, isQuick, heldMeetings, turn } = request
  const period = isQuick ? undefined : periodIn(request.text)
  if (!period) return yield* summariseMeeting(request)
  const meetings = heldMeetings.filter(
    (meeting) => isWithin(period, startOf(meeting)) && meeting.attendee_user_id_list.includes(turn.user.id)
  )
  yield* reply.step('get_meeting_transcripts', { meeting_ids: meetings.map(({ id }) => id) }, { meetings: meetings.length })
  if (meetings.length === 1) return yield* summariseMeeting(request, meetings[0])
  yield* reply.say(
    `${counted(meetings.length, 'recorded meeting')} ${period.name}${meetings.length > 0 ? ':' : '.'}`,
    meetings.map((meeting) => inShort(records, meeting))
  )
}

/** The latest calls, with a customer if one is named. */
export function* tellNews({ reply, records, heldMeetings }: Request): Chunks {
  const latest = heldMeetings.slice(0, MAX_NEWS)
  yield* reply.step('get_meeting_transcripts', { meeting_ids: latest.map(({ id }) => id) }, { meetings: latest.length })
  if (latest.length === 0) return yield* reply.say('I found no recorded meeting that fits.')
  yield* reply.say(
    'From the latest calls:',
    latest.map((meeting) => inShort(records, meeting))
  )
}

function inShort(records: Records, meeting: MeetingRecord): string {
  return `- ${datedMeetingLink(meeting)}: ${plain(summaryOf(records, meeting, spokenIn(records, meeting)).quickTake)}`
}

const summariseMeeting = aboutMeeting(({ summary: { gist, keyPoints, nextSteps, noted }, name, quotes }, { reply }) => {
  return reply.say(
    `In ${name}, ${plain(gist.replace(/^The /, 'the '))}`,
    ...headed('Key points', quotes(keyPoints)),
    ...headed('Action items', quotes(nextSteps)),
    ...headed(
      'From the notes',
      noted.map((line) => `- ${plain(line)}`)
    )
  )
})

export const listActionItems = aboutMeeting(({ transcript, summary: { nextSteps }, name, quotes }, { reply }) => {
  const isDecision = ({ text }: Said) => DECISION.test(text) && !text.endsWith('?') && !nextSteps.some((step) => step.text === text)
  const decisions = transcript.flatMap(splitSentences).filter(isDecision).slice(0, MAX_QUOTES)
  if (decisions.length + nextSteps.length === 0) return reply.say(`I found no decision and no promise in ${name}.`)
  return reply.say(`From ${name}:`, ...headed('Decisions', quotes(decisions)), ...headed('Action items', quotes(nextSteps)))
})

export const tellCustomerConcerns = aboutMeeting(({ transcript, summary, name, quotes }, { reply }) => {
  const theirs = transcript.filter(({ isBuyer }) => isBuyer)
  if (theirs.length === 0) return reply.say(`Only your own team was heard in ${name}.`)
  const sentences = theirs.flatMap(splitSentences)
  const topics = topicsOf(
    sentences.map(({ text }) => text),
    transcript.flatMap(({ speaker }) => speaker ?? [])
  )
  const concerns = sentences.filter(({ text }) => CONCERN.test(text))
  const telling = concerns.length > 0 ? concerns.slice(0, MAX_QUOTES) : summary.keyPoints.filter(({ isBuyer }) => isBuyer)
  const lead =
    topics.length > 0
      ? `In ${name} the customer kept coming back to ${plain(joinNames(topics))}.`
      : `In ${name} no topic of the customer's stood out.`
  return reply.say(lead, ...headed('In their words', quotes(telling)))
})

export const catchUp = aboutMeeting(({ transcript, name, quotes }, { reply }) =>
  reply.say(`The last things said in ${name}:`, quotes(transcript.slice(-MAX_QUOTES)))
)

export const tellWhoSpoke = aboutMeeting(({ meeting, transcript, name }, { reply }) => {
  const words = new Map<string, number>()
  for (const { speaker, text } of transcript) {
    const who = speaker ?? 'Somebody unnamed'
    words.set(who, (words.get(who) ?? 0) + text.split(/\s+/).length)
  }
  const shares = [...words]
    .sort(([, one], [, other]) => other - one)
    .map(([who, count]) => `- **${plain(who)}:** ${counted(count, 'word')}`)
  const minutes = Math.round((Date.parse(meeting.ended_at ?? '') - Date.parse(startOf(meeting))) / 60_000)
  return reply.say(`Who spoke in ${name}${minutes > 0 ? `, which took ${counted(minutes, 'minute')}` : ''}:`, shares)
})

export const draftFollowUp = aboutMeeting(function* (
  { meeting, summary: { keyPoints, nextSteps }, name },
  { reply, records, turn, isQuick }
) {
  const guests = meeting.invitee_contact_id_list.flatMap((id) => records.of('contact').get(id) ?? [])
  const subject = `Follow-up: ${meeting.title}`
  const opening = [`Hi ${joinNames(guests.flatMap(({ first_name }) => first_name ?? [])) || 'all'},`, 'Thank you for your time.']
  const closing = `Best regards, ${turn.user.first_name}`
  const lists = Object.entries({ 'What we discussed': keyPoints, 'Next steps': nextSteps })
    .filter(([, said]) => said.length > 0)
    .map(([heading, said]) => ({ heading, items: said.map(({ speaker, text }) => (speaker ? `${speaker}: "${text}"` : text)) }))

  const listed = lists.flatMap(({ heading, items }) =>
    headed(
      heading,
      items.map((item) => `- ${plain(item)}`)
    )
  )
  yield* reply.say(`A draft based on ${name}:`, `**Subject:** ${plain(subject)}`, ...opening.map(plain), ...listed, plain(closing))
  if (isQuick) return
  const paragraph = (text: string) => html`<p>${text}</p> `
  const list = ({ heading, items }: (typeof lists)[number]) =>
    html`${paragraph(heading)}
      <ul>
        ${items.map((item) => html`<li>${item}</li> `)}
      </ul>`
  const body = html`${opening.map(paragraph)}${lists.map(list)}${paragraph(closing)}` as string
  const to = guests.map(({ primary_email }) => primary_email)
  yield* reply.step('compose_email', { to, subject, email_body_html: body.toString() }, 'Draft ready')
})
