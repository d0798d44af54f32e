/*
 * Answers from the transcript of a meeting with a summary, the last things said or each speaker's
 * share of the words. aboutMeeting is the common frame: it settles which meeting is meant, replies
 * itself if there is none or its transcript is empty, and only then calls the skill with the
 * sentences, their summary and the name to use. A period in the text gives a list of meetings
 * instead, unless exactly one falls into it.
 */
import { alone, sentencesIn, type Sentence } from '../language/sentences.ts'
import { plain } from '../meetings/cited-view.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import { spokenIn } from '../meetings/transcript.ts'
import { typedIn } from '../meetings/typed-notes.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { summarise, type Summary } from '../summary/summarise.ts'
import { isWithin, periodIn } from './period.ts'
import { headed, quote, type Chunks } from './reply.ts'
import type { Request } from './request.ts'
import { counted, datedMeetingLink } from './wording.ts'

const MAX_QUOTES = 5

/** What was said in a meeting, and how a reply quotes it. */
export function hear(records: Records, meeting: MeetingRecord) {
  const transcript = spokenIn(records, meeting)
  // Bound to this meeting and its transcript, so a skill can quote sentences without carrying
  // either along.
  const quotes = (said: Sentence[]) => said.map((one) => quote(one, meeting, transcript))
  return { meeting, sentences: sentencesIn(transcript), quotes }
}

/** With the meeting as a reply names it. */
type Heard = ReturnType<typeof hear> & { summary: Summary; name: string }

/** A skill that works on the transcript of the meeting that is meant, and says so when there is none. */
export function aboutMeeting(answer: (heard: Heard, request: Request) => Chunks): (request: Request, meeting?: MeetingRecord) => Chunks {
  // The default is the meeting that the request means. summariseMeetings passes one in when the
  // period has already settled it.
  return function* (request, meeting = request.meeting) {
    const { reply, isQuick, records } = request
    if (!meeting) return yield* reply.say('I found no recorded meeting that fits. Open a meeting, or name a customer.')
    const heard = hear(records, meeting)
    const name = isQuick ? 'this meeting' : datedMeetingLink(meeting)
    if (!isQuick) yield* reply.step('get_meeting_transcripts', { meeting_ids: [meeting.id] }, { sentences: heard.sentences.length })
    // Returning before the summary is made lets each skill rely on at least one sentence.
    if (heard.sentences.length === 0) return yield* reply.say(`Nothing has been transcribed in ${name} yet, so I have nothing to go on.`)
    yield* answer({ ...heard, summary: summarise(heard.sentences), name }, request)
  }
}

/** One meeting, or the list of those of a day or week that the text names. */
export function* summariseMeetings(request: Request): Chunks {
  const { reply, isQuick, heldMeetings, turn } = request
  // A quick request stays with the meeting at hand, even if the text names a day.
  const period = isQuick ? undefined : periodIn(request.text)
  if (!period) return yield* summariseMeeting(request)
  // Only meetings that the user attended count for a period.
  const own = heldMeetings.filter(({ attendee_user_id_list }) => attendee_user_id_list.includes(turn.user.id))
  const meetings = own.filter((meeting) => isWithin(period, startOfMeeting(meeting)))
  yield* reply.step('get_meeting_transcripts', { meeting_ids: meetings.map(({ id }) => id) }, { meetings: meetings.length })
  if (meetings.length === 1) return yield* summariseMeeting(request, meetings[0])
  const lines = meetings.map((meeting) => `- ${datedMeetingLink(meeting)}`)
  yield* reply.say(`${counted(meetings.length, 'recorded meeting')} ${period.name}${lines.length > 0 ? ':' : '.'}`, lines)
}

const summariseMeeting = aboutMeeting(({ meeting, summary, name, quotes }, { reply, records, text }) => {
  // A word for a summary outweighs one for steps: "what are the next steps" gives the action items
  // alone, "summarise what was agreed" gives all sections.
  const areStepsMeant = /\b(action|next|agreed?)\b/i.test(text) && !/\b(summar|recap)/i.test(text)
  const steps = headed('Action items', quotes(summary.nextSteps))
  const notes = typedIn(records, meeting.id).map((line) => `- ${plain(line)}`)
  const before = [...headed('Key points', quotes(summary.keyPoints)), ...headed('What was asked', quotes(summary.questions))]
  const after = [...headed('From the notes', notes), ...headed('Also said', quotes(summary.others))]
  const sections = areStepsMeant ? steps : [...before, ...steps, ...after]
  // Relies on headed giving nothing for an empty list, or a bare heading would hide that nothing
  // was found.
  if (sections.length > 0) return reply.say(`From ${name}, in the words that were used:`, ...sections)
  return reply.say(areStepsMeant ? `My plain rules found no promise in ${name}.` : `My plain rules found nothing to quote in ${name}.`)
})

/**
 * The negative slice takes the last five sentences in the order they were spoken, or all of them
 * if there are fewer.
 */
export const catchUp = aboutMeeting(({ sentences, name, quotes }, { reply }) =>
  reply.say(`The last things said in ${name}:`, quotes(sentences.slice(-MAX_QUOTES).map(alone)))
)

export const tellWhoSpoke = aboutMeeting(({ meeting, sentences, name }, { reply }) => {
  const words = new Map<string, number>()
  for (const { speaker, text } of sentences) {
    // Speakers without a name share one entry, so several unknown voices are counted together.
    const who = speaker ?? 'The other side'
    words.set(who, (words.get(who) ?? 0) + text.split(/\s+/).length)
  }
  const ranked = [...words].sort(([, one], [, other]) => other - one)
  const shares = ranked.map(([who, count]) => `- **${plain(who)}:** ${counted(count, 'word')}`)
  // From 10:00:00 to 10:42:20 makes 42 minutes. When the result is NaN or rounds to 0, the test
  // below fails and the reply leaves the duration out.
  const minutes = Math.round((Date.parse(meeting.ended_at ?? '') - Date.parse(meeting.started_at ?? '')) / 60_000)
  return reply.say(`Who spoke in ${name}${minutes > 0 ? `, which took ${counted(minutes, 'minute')}` : ''}:`, shares)
})
