/*
 * Checks the upcoming list from raw calendar entries to the days of a page. Two builders make
 * entries, `shown` flattens the output of `buildDisplayItems` into one string so that order and
 * dividers are compared together, and the last test passes the items on through
 * `paginateUpcomingEvents` and `groupUpcomingEventsByDay`. The current time is handed in each
 * time, so no clock is faked.
 */
import dayjs from 'dayjs'
import { expect, it } from 'vitest'
import type { CalendarEventEntry, Meeting } from '#packages/openapi-client/operations/index.ts'
import { groupUpcomingEventsByDay, paginateUpcomingEvents } from './day-groups.ts'
import { buildDisplayItems } from './display-items.ts'

/** Such as "21T10:00", in local time. */
const at = (dayAndTime: string) => dayjs(`2026-12-${dayAndTime}`)

function timed(id: string, start: string, end: string, meeting?: Partial<Meeting>): CalendarEventEntry {
  const related_records = { user_calendar_event__to__meeting: meeting ? [{ data: { id: `of ${id}`, ...meeting } }] : [] }
  return { data: { id, starts_at: at(start).toISOString(), ends_at: at(end).toISOString() }, related_records }
}

/**
 * `after` is exclusive: 20 and 23 make an event that covers the 20th to the 22nd.
 */
function allDay(id: string, first: number, after: number): CalendarEventEntry {
  return { data: { id, is_all_day_event: true, starts_at: `2026-12-${first}T00:00:00Z`, ends_at: `2026-12-${after}T00:00:00Z` } }
}

function shown(events: CalendarEventEntry[], now: string, capturedId?: string): string {
  return buildDisplayItems(events, +at(now), capturedId)
    .map((item) => (item.type === 'divider' ? `[${item.date}]` : item.key))
    .join(' ')
}

/**
 * Wednesday stands before demo here on purpose of the sort: the expected order can't come from the
 * input order.
 */
const week = [
  allDay('yesterday', 20, 21),
  allDay('fair', 20, 23),
  timed('night', '20T23:00', '21T11:00'),
  timed('over', '21T08:00', '21T09:00'),
  timed('lunch', '21T12:00', '21T13:00'),
  timed('wednesday', '23T09:00', '23T10:00'),
  timed('demo', '22T09:00', '22T10:00'),
  allDay('holiday', 22, 23),
  timed('thursday', '24T09:00', '24T10:00')
]

it('puts what is on first, then the days, and leaves out what is over', () => {
  expect(shown(week, '21T10:00')).toBe(
    '[Happening now] night [Today] fair lunch [Tomorrow] holiday demo [Wed, Dec 23] wednesday [Thu, Dec 24] thursday'
  )
  const call = [timed('call', '21T10:00', '21T11:00')]
  // Both ends count as running. At 11:00 sharp the event is still on, and one second later it is
  // gone together with its divider.
  expect(['21T09:59:59', '21T10:00', '21T11:00', '21T11:00:01'].map((now) => shown(call, now))).toEqual([
    '[Today] call',
    '[Happening now] call',
    '[Happening now] call',
    ''
  ])
})

const recorded = { is_recorded: true, meeting_status: 'completed', ended_at: at('21T14:10').toISOString() }
// The event lasts from 14:00 to 15:00, so its midpoint is 14:30. The last three cases lie at or
// after it and stay visible for one reason each.
it.each([
  ['before half of its time', recorded, '21T14:29', undefined, true],
  ['from then on', recorded, '21T14:30', undefined, false],
  ['while this device records it', recorded, '21T14:30', 'of call', true],
  ['that is not over', { ...recorded, meeting_status: 'active' }, '21T14:45', undefined, true],
  ['that the past meetings don’t list yet', { ...recorded, ended_at: null }, '21T14:45', undefined, true]
])('knows whether to show a recorded meeting %s', (_case, meeting, now, capturedId, isShown) => {
  expect(shown([timed('call', '21T14:00', '21T15:00', meeting)], now, capturedId) !== '').toBe(isShown)
})

it('shows five events a page in their days, with what began earlier under today', () => {
  const now = at('21T10:00')
  const days = (events: CalendarEventEntry[], requested: number) => {
    const { page, events: items } = paginateUpcomingEvents(buildDisplayItems(events, +now), requested)
    return groupUpcomingEventsByDay(items, { includeEmptyToday: page === 0, now }).map(
      (day) => `${day.isToday ? 'Today' : day.weekday}: ${day.events.map(({ key }) => key).join(' ')}`
    )
  }
  // Seven events of the week are left, which makes two pages. Page -1 becomes 0 and page 7 becomes
  // 1, where no empty today is added.
  expect(days(week, -1)).toEqual(['Today: night fair lunch', 'Tue: holiday demo'])
  expect(days(week, 7)).toEqual(['Wed: wednesday', 'Thu: thursday'])
  // The unreadable start passes the filter and takes a place on the page, but the grouping skips
  // it, so today stays empty.
  expect(days([{ data: { id: 'broken', starts_at: 'soon' } }, ...week.slice(-1)], 0)).toEqual(['Today: ', 'Thu: thursday'])
})
