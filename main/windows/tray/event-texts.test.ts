/*
 * Checks the wording of event times at the edges where it changes, and how long titles and
 * locations are cut to fit.
 */
import { expect, it } from 'vitest'
import type { MenuBarCalendarEvent } from '#shared/windows/menu-bar-snapshot.ts'
import { buildMenuBarStatusTitle, formatEventSublabel, verboseRelativeStart } from './event-texts.ts'
import { truncateToWidth } from './text-width.ts'

const MINUTE = 60_000
const ROOM = 'Conference Room B, 4th floor, Building 7'
/**
 * Built from local parts, so it is nine in the morning in whatever time zone the tests run.
 */
const now = new Date(2026, 0, 7, 9).getTime()
const startingIn = (ms: number, more: Partial<MenuBarCalendarEvent> = {}) =>
  ({
    title: 'Quarterly planning with the sales team',
    startsAt: new Date(now + ms).toISOString(),
    endsAt: null,
    ...more
  }) as MenuBarCalendarEvent

// Minutes round up, so 61 seconds read as 2m. One millisecond past the hour leaves the status
// empty. 1439.5 minutes round up to a full 1440 and so read as tomorrow, although the start is
// less than a day off.
it.each([
  [0, 'Happening now', 'Quarterly planning with… · now'],
  [30_000, 'Starts in 1m', 'Quarterly planning with… · in 1m'],
  [61_000, 'Starts in 2m', 'Quarterly planning with… · in 2m'],
  [60 * MINUTE, 'Starts in 1h', 'Quarterly planning with… · in 1h'],
  [60 * MINUTE + 1, 'Starts in 1h 1m', ''],
  [1439.5 * MINUTE, 'Tomorrow', '']
])('says of an event %d ms ahead: %s', (ms, heading, status) => {
  expect(verboseRelativeStart(startingIn(ms), now)).toBe(heading)
  expect(buildMenuBarStatusTitle(startingIn(ms), now)).toBe(status)
})

it('shortens a location to what is left beside the time', () => {
  expect(truncateToWidth(ROOM, 22.25)).toBe('Conference Room B, 4th…')
  expect(truncateToWidth('東京オフィス 会議室A 第三フロア 南側', 22.25)).toBe('東京オフィス 会議室A…')
  // Less than no room still leaves the ellipsis.
  expect(truncateToWidth(ROOM, -3)).toBe('…')
  expect(formatEventSublabel(startingIn(0, { isAllDay: true, location: ROOM }))).toBe(`All day · ${ROOM}`)
  expect(formatEventSublabel(startingIn(0, { isAllDay: true, location: `${ROOM}, West` }))).toMatch(/Building…$/)
  expect(formatEventSublabel(startingIn(0, { isAllDay: true, location: '  ' }))).toBe('All day')
})
