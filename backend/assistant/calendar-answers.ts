/*
 * Answers questions about the user's calendar and prepares the user for meetings. Planned events
 * come from the stored calendar and pass through `eventsIn`, which filters them by period and
 * customer and sorts them; meetings already held come from the request. A briefing goes from the
 * guests to their customers, and from there to the deals and the last meeting with them. The lists
 * and the day's briefing report their lookup as a step before the text.
 */
import type { MeetingParticipant } from '#packages/openapi-client/operations/index.ts'
import { joinNames } from '../language/sentences.ts'
import { plain } from '../meetings/cited-view.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import type { CalendarEventRecord } from '../storage/object-records.ts'
import { summarise } from '../summary/summarise.ts'
import { dealLine } from './deal-answers.ts'
import { hear } from './meeting-answers.ts'
import { isWithin, periodIn, type Period } from './period.ts'
import { headed, type Chunks, type Line } from './reply.ts'
import type { Request } from './request.ts'
import { clockText, counted, datedMeetingLink, dayText, meetingLink, table, weekdayText } from './wording.ts'

const MAX_LISTED = 10

/** The calendar of the day or week that the text names, the next meeting when it asks for that, else those that were held last. */
export function* listMeetings(request: Request): Chunks {
  const { reply, namedAccounts } = request
  // Looked for before the word "next" is, so that "next week" means a week and not the next single
  // meeting.
  const period = periodIn(request.text)
  const customers = namedAccounts.map(({ display_name }) => display_name)
  const withWhom = customers.length > 0 ? ` with ${plain(joinNames(customers))}` : ''
  if (period) {
    const events = eventsIn(request, period)
    yield* reply.step('search_meetings', { period: period.name, accounts: customers }, { meetings: events.length })
    // The past tense needs the whole period to be over: "this week" stays "have" even when its
    // meetings have been held.
    const lead = `You ${period.endMs < Date.now() ? 'had' : 'have'} ${counted(events.length, 'meeting')}${withWhom} ${period.name}`
    return yield* reply.say(`${lead}${events.length > 0 ? ':' : '.'}`, events.map(eventLine))
  }
  if (/\b(next|upcoming|when (is|are|do|will))\b/i.test(request.text)) {
    const next = nextEvent(request)
    yield* reply.step('search_meetings', { accounts: customers }, { meetings: next ? 1 : 0 })
    if (!next) return yield* reply.say(`Your calendar has no meeting${withWhom} to come.`)
    // Guests are listed only if the question asks who comes. The email stands in for a missing
    // name.
    const guests = /\bwho\b/i.test(request.text) ? next.participants.map(({ name, email }) => `- ${plain(name ?? email ?? '')}`) : []
    return yield* reply.say(`Your next meeting${withWhom}:`, [eventLine(next)], ...headed('Who comes', guests))
  }
  // The step below reports the number after this cut, so it never exceeds ten.
  const held = request.heldMeetings.slice(0, MAX_LISTED)
  yield* reply.step('search_meetings', { accounts: customers }, { meetings: held.length })
  if (held.length === 0) return yield* reply.say(`I found no recorded meeting${withWhom}.`)
  const rows = held.map((meeting) => [meetingLink(meeting), dayText(startOfMeeting(meeting))])
  yield* reply.say('The meetings that were recorded last:', table(['Meeting', 'Day'], rows))
}

/** Who comes, the deals, and what is still open from the last time: for the open meeting, or for each of a day. */
export function* prepareForMeetings(request: Request): Chunks {
  const { reply, openMeeting, namedAccounts } = request
  const period = periodIn(request.text)
  const accountIds = namedAccounts.map(({ id }) => id)
  // Customers named in the question win over the open meeting. No particular meeting is meant, so
  // there are no guests to list.
  if (!period && accountIds.length > 0) return yield* reply.say(briefing(request, [], accountIds))
  // A quick question stays with its meeting even if it names a day. In the main chat a named day
  // wins.
  if (openMeeting && (!period || request.isQuick)) {
    const lines = briefing(request, openMeeting.meeting_participants, openMeeting.account_id_list)
    return yield* reply.say(`For ${meetingLink(openMeeting)}:`, lines)
  }
  const meant = period ?? periodIn('today')!
  const events = eventsIn(request, meant)
  yield* reply.step('search_meetings', { period: meant.name }, { meetings: events.length })
  // A calendar event has no list of customers, so they are found through its guests alone.
  const briefings = events.flatMap(({ starts_at, title, participants }) =>
    headed(`${dayText(starts_at)}, ${clockText(starts_at)}: ${plain(title).trim()}`, briefing(request, participants, []))
  )
  yield* reply.say(`You have ${counted(events.length, 'meeting')} ${meant.name}.`, ...briefings)
}

function briefing(request: Request, participants: MeetingParticipant[], knownAccountIds: string[]): Line[] {
  const { records, openMeeting } = request
  // Participants without a stored contact drop out here, colleagues without one included.
  const guests = participants.flatMap(({ contact_id }) => records.of('contact').get(contact_id ?? '') ?? [])
  // Two guests of one customer put its id in twice.
  const accountIds = [...knownAccountIds, ...guests.flatMap(({ account_id }) => account_id ?? [])]
  const lines: Line[] = [
    ...guests.map(({ display_name, job_title }) => `- You meet ${plain([display_name, job_title].filter(Boolean).join(', '))}.`),
    ...request.dealsOf(accountIds).map(dealLine)
  ]
  // The open meeting may itself have been held already and would then be its own "last time".
  const last = request.heldWith(accountIds).find(({ id }) => id !== openMeeting?.id)
  if (last) {
    const { sentences, quotes } = hear(records, last)
    lines.push(`- Last time, in ${datedMeetingLink(last)}:`, ...quotes(summarise(sentences).nextSteps))
  }
  return lines.length > 0 ? lines : ['- No customer is invited, so I have nothing to look up.']
}

/** What the user's calendar holds, with the customers who are named if there are any. */
function eventsIn({ records, turn, namedAccounts }: Request, period: Period, accounts = namedAccounts): CalendarEventRecord[] {
  // Without named customers each event counts. Otherwise one guest whose contact belongs to one of
  // them is enough.
  const isMeant = ({ participants }: CalendarEventRecord) =>
    accounts.length === 0 ||
    participants.some(({ contact_id }) => accounts.some(({ id }) => id === records.of('contact').get(contact_id ?? '')?.account_id))
  const own = records.of('user_calendar_event').having('user_id', turn.user.id)
  // `filter` returns a new array, so sorting it leaves the stored order alone.
  return own
    .filter((event) => !event.is_all_day_event && isWithin(period, event.starts_at) && isMeant(event))
    .sort((one, other) => Date.parse(one.starts_at) - Date.parse(other.starts_at))
}

/**
 * The earliest event from now on, or undefined if there is none. A caller can pass customers that
 * the question does not name. A meeting that has already begun is no longer the next one.
 */
export function nextEvent(request: Request, accounts = request.namedAccounts): CalendarEventRecord | undefined {
  return eventsIn(request, { name: 'from now on', startMs: Date.now(), endMs: Infinity }, accounts)[0]
}

export function eventLine({ starts_at, title, meeting_id }: CalendarEventRecord): string {
  // Only an event that is tied to a meeting has a page to link to.
  return `- ${weekdayText(starts_at)}, ${clockText(starts_at)}: ${meeting_id ? `[${plain(title)}](/meetings/${meeting_id})` : plain(title)}`
}
