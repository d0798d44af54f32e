import type { MeetingParticipant } from '#packages/openapi-client/operations/index.ts'
import { plain } from '../meetings/cited-view.ts'
import { spokenIn } from '../meetings/transcript.ts'
import type { CalendarEventRecord } from '../storage/object-records.ts'
import { summarise } from '../summary/summarise.ts'
import { addDays, dateText } from '../team/days.ts'
import { dealLine } from './deal-answers.ts'
import { headed, quote, type Chunks, type Line } from './reply.ts'
import { startOf, type Request } from './request.ts'
import { clockText, counted, datedMeetingLink, dayText, meetingLink, table } from './wording.ts'

const MAX_LISTED = 10

/** A day's calendar when the text names a day, else the meetings that were held last. */
export function* listMeetings(request: Request): Chunks {
  const { reply, namedAccounts } = request
  const day = dayNamedIn(request.text)
  if (day) {
    const events = eventsOn(request, day)
    yield* reply.step('search_meetings', { date: dateText(day) }, { meetings: events.length })
    const lines = events.map(({ starts_at, title }) => `- ${clockText(starts_at)}: ${plain(title)}`)
    return yield* reply.say(`You have ${counted(events.length, 'meeting')} on ${dayText(day.toISOString())}.`, lines)
  }
  const isMeant = (accountIds: string[]) => namedAccounts.length === 0 || namedAccounts.some(({ id }) => accountIds.includes(id))
  const held = request.meetings
    .filter(({ has_transcript, account_id_list }) => has_transcript && isMeant(account_id_list))
    .slice(0, MAX_LISTED)
  yield* reply.step('search_meetings', { accounts: namedAccounts.map(({ display_name }) => display_name) }, { meetings: held.length })
  if (held.length === 0) return yield* reply.say('I found no recorded meeting.')
  const rows = held.map((meeting) => [meetingLink(meeting), dayText(startOf(meeting))])
  yield* reply.say('The meetings that were recorded last:', table(['Meeting', 'Day'], rows))
}

/** Who comes, the deals, and what is still open from the last time: for the open meeting, or for each of a day. */
export function* prepareForMeetings(request: Request): Chunks {
  const { reply, openMeeting, namedAccounts } = request
  const namedDay = dayNamedIn(request.text)
  if (!namedDay && namedAccounts.length > 0)
    return yield* reply.say(
      briefing(
        request,
        [],
        namedAccounts.map(({ id }) => id)
      )
    )
  if (openMeeting && (!namedDay || request.isQuick)) {
    const lines = briefing(request, openMeeting.meeting_participants, openMeeting.account_id_list)
    return yield* reply.say(`For ${meetingLink(openMeeting)}:`, lines)
  }
  const day = namedDay ?? new Date()
  const events = eventsOn(request, day)
  yield* reply.step('search_meetings', { date: dateText(day) }, { meetings: events.length })
  const briefings = events.flatMap(({ starts_at, title, participants }) =>
    headed(`${clockText(starts_at)}: ${plain(title).trim()}`, briefing(request, participants, []))
  )
  yield* reply.say(`You have ${counted(events.length, 'meeting')} on ${dayText(day.toISOString())}.`, ...briefings)
}

function briefing(request: Request, participants: MeetingParticipant[], knownAccountIds: string[]): Line[] {
  const { records, openMeeting } = request
  const guests = participants.flatMap(({ contact_id }) => records.of('contact').get(contact_id ?? '') ?? [])
  const accountIds = [...knownAccountIds, ...guests.flatMap(({ account_id }) => account_id ?? [])]
  const lines: Line[] = [
    ...guests.map(({ display_name, job_title }) => `- You meet ${plain([display_name, job_title].filter(Boolean).join(', '))}.`),
    ...request.dealsOf(accountIds).map(dealLine)
  ]
  const last = request.meetings.find(
    ({ id, has_transcript, account_id_list }) =>
      has_transcript && id !== openMeeting?.id && account_id_list.some((one) => accountIds.includes(one))
  )
  if (last) {
    const transcript = spokenIn(records, last)
    const { gist, nextSteps } = summarise(transcript)
    lines.push(`- Last time, in ${datedMeetingLink(last)}: ${plain(gist)}`, ...nextSteps.map((said) => quote(said, last, transcript)))
  }
  return lines.length > 0 ? lines : ['- No customer is invited, so I have nothing to look up.']
}

function eventsOn({ records, turn }: Request, day: Date): CalendarEventRecord[] {
  const events = records.of('user_calendar_event').all()
  return events
    .filter(
      ({ user_id, starts_at, is_all_day_event }) =>
        user_id === turn.user.id && !is_all_day_event && dateText(new Date(starts_at)) === dateText(day)
    )
    .sort((one, other) => Date.parse(one.starts_at) - Date.parse(other.starts_at))
}

function dayNamedIn(text: string): Date | undefined {
  const place = ['yesterday', 'today', 'tomorrow'].findIndex((word) => text.toLowerCase().includes(word))
  return place < 0 ? undefined : addDays(new Date(), place - 1)
}
