import { meetingOfEvent } from '../calendar/meeting-of-event.ts'
import { resolveRelativeDate } from '../lists/relative-dates.ts'
import type { CalendarEventRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { addDays, dateText, timeOn } from './days.ts'
import { stableId } from './stable-id.ts'
import { meetingsAtShortNotice, weeklyPlan, type PlannedMeeting } from './weekly-plan.ts'

const DAYS_AHEAD = 14
const MINUTE_MS = 60_000
const WEEK_MS = 7 * 24 * 60 * MINUTE_MS

const LINKS = {
  Zoom: 'https://zoom.us/j/5550',
  'Google Meet': 'https://meet.google.com/fer-nhol-',
  'Microsoft Teams': 'https://teams.microsoft.com/l/meetup-join/5550'
}

/** Plans the team's next two weeks, and a meeting for this very moment. What was planned before stays as people left it. */
export function planCalendar(records: Records, now = new Date()): void {
  for (let ahead = 0; ahead <= DAYS_AHEAD; ahead++) {
    const day = addDays(now, ahead)
    const id = dateText(day)
    if (records.of('planned_day').get(id)) continue
    records.of('planned_day').put({ id })
    const turn = turnOf(records, day)
    const ofDay = weeklyPlan.filter(({ weekday, week = turn }) => weekday === day.getDay() && week === turn)
    for (const meeting of ofDay) addEventWithMeeting(records, day, meeting)
  }
  if (!hasMeetingToStart(records, +now)) addMeetingNow(records, now)
}

/** Whether a meeting at short notice has begun, will last a while yet and has not been recorded. Others may be on, at some hours only. */
function hasMeetingToStart(records: Records, nowMs: number): boolean {
  return records
    .of('user_calendar_event')
    .all()
    .some(({ title, meeting_id, starts_at, ends_at }) => {
      const isOn = isAtShortNotice(title) && Date.parse(starts_at) <= nowMs && Date.parse(ends_at ?? '') > nowMs + 15 * MINUTE_MS
      return isOn && records.of('meeting').get(meeting_id ?? '')?.is_recorded === false
    })
}

/** Whoever tries the app should not have to wait for the next meeting, whatever time it is. */
function addMeetingNow(records: Records, now: Date): void {
  const earlier = records
    .of('meeting')
    .all()
    .filter(({ title }) => isAtShortNotice(title))
  const meeting = meetingsAtShortNotice[earlier.length % meetingsAtShortNotice.length]!
  const start = new Date(+now - (+now % (5 * MINUTE_MS)))
  meetingOfEvent(records, addEvent(records, start, { ...meeting, time: start.toTimeString().slice(0, 5), minutes: 60 }, start))
}

function isAtShortNotice(meetingTitle: string | null): boolean {
  return meetingsAtShortNotice.some(({ title }) => title === meetingTitle)
}

/** The weeks take turns, and the first working days that were ever planned belong to the first. */
function turnOf(records: Records, day: Date): 1 | 2 {
  const [first] = records.of('planned_day').all()
  const mondayOf = (date: Date) => resolveRelativeDate({ unit: 'WEEK', offset: 0, boundary: 'START' }, date)
  // From a weekend this leads into the next week, from any other day it doesn't.
  const firstMonday = mondayOf(addDays(new Date(`${first?.id}T00:00`), 2))
  return Math.round((mondayOf(day) - firstMonday) / WEEK_MS) % 2 === 0 ? 1 : 2
}

/** The app reminds of an event, and knows its call when it begins, by the event's meeting. A day that is only taken has none. */
function addEventWithMeeting(records: Records, day: Date, meeting: Omit<PlannedMeeting, 'weekday' | 'week'>): void {
  const event = addEvent(records, day, meeting)
  if (!event.is_all_day_event) meetingOfEvent(records, event)
}

/** Puts a meeting into the calendar of everybody in the team who takes part, and gives the host's copy. */
export function addEvent(
  records: Records,
  day: Date,
  meeting: Omit<PlannedMeeting, 'weekday' | 'week'>,
  start = timeOn(day, meeting.time)
): CalendarEventRecord {
  const { title, description = null, time, minutes = 30, people, provider } = meeting
  const key = `${dateText(day)} ${time} ${title}`
  const participants = people.map((name, index) => participant(records, stableId(name), index === 0))
  const copies = participants.flatMap(({ user_id }) => {
    if (!user_id) return []
    return records.of('user_calendar_event').put({
      id: stableId(`${key} ${user_id}`),
      user_id,
      group_key: stableId(key),
      meeting_id: null,
      title,
      description,
      // The date alone counts where a whole day is taken, and the end is the day after.
      starts_at: time ? start.toISOString() : `${dateText(day)}T00:00:00.000Z`,
      ends_at: time ? new Date(start.getTime() + minutes * MINUTE_MS).toISOString() : `${dateText(addDays(day, 1))}T00:00:00.000Z`,
      is_all_day_event: !time,
      location: null,
      html_link: `https://calendar.google.com/calendar/event?eid=${stableId(key)}`,
      conferencing_provider: provider ?? null,
      conferencing_details: provider ? { url: LINKS[provider] + stableId(key).slice(0, 4) } : null,
      participants
    })
  })
  const [event] = copies
  if (!event) throw new Error(`Nobody of the team takes part in "${title}"`)
  return event
}

function participant(records: Records, id: string, is_host: boolean): CalendarEventRecord['participants'][number] {
  const user = records.of('user').get(id)
  const contact = records.of('contact').get(id)
  const { display_name: name, email } = user ?? { display_name: contact?.display_name, email: contact?.primary_email }
  return { user_id: user?.id ?? null, contact_id: contact?.id ?? null, name, email, rsvp_status: 'accepted', is_host }
}
