import type { CalendarEventRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { stableId } from './stable-id.ts'
import { weeklyPlan, type PlannedMeeting } from './weekly-plan.ts'

const DAYS_AHEAD = 14

const LINKS = {
  Zoom: 'https://zoom.us/j/5550',
  'Google Meet': 'https://meet.google.com/fer-nhol-',
  'Microsoft Teams': 'https://teams.microsoft.com/l/meetup-join/5550'
}

/** Plans the team's next two weeks. What was planned before stays as people left it. */
export function planCalendar(records: Records, now = new Date()): void {
  for (let ahead = 0; ahead <= DAYS_AHEAD; ahead++) {
    const day = new Date(now.getFullYear(), now.getMonth(), now.getDate() + ahead)
    const id = dateText(day)
    if (records.of('planned_day').get(id)) continue
    records.of('planned_day').put({ id })
    for (const meeting of weeklyPlan.filter(({ weekday }) => weekday === day.getDay())) addEvent(records, day, meeting)
  }
}

/** Puts a meeting into the calendar of everybody in the team who takes part, and gives the host's copy. */
export function addEvent(records: Records, day: Date, meeting: Omit<PlannedMeeting, 'weekday'>): CalendarEventRecord {
  const { title, description = null, time, minutes = 30, people, provider } = meeting
  const key = `${dateText(day)} ${time} ${title}`
  const [hour = 0, minute = 0] = time?.split(':').map(Number) ?? []
  const start = new Date(day.getFullYear(), day.getMonth(), day.getDate(), hour, minute)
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
      ends_at: time ? new Date(start.getTime() + minutes * 60_000).toISOString() : `${dateText(dayAfter(day))}T00:00:00.000Z`,
      is_all_day_event: !time,
      location: null,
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

function dayAfter(day: Date): Date {
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1)
}

function dateText(day: Date): string {
  return [day.getFullYear(), day.getMonth() + 1, day.getDate()].map((part) => String(part).padStart(2, '0')).join('-')
}
