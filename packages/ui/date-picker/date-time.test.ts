/*
 * Tests the date logic under the pickers without rendering anything: the conversion between clock
 * times and moments, the list of offered times, and the decision after each click on a range. The
 * cases sit where such code tends to slip, such as changes of the clocks, zones half an hour off
 * and the ends of a day.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { decideRange } from './day-range.ts'
import { convertLocalDateTimeToUTC, DATE_TIME_FORMAT, extractTimeFromISO, formatDateTime, parseISOToLocalDate } from './date-time.ts'
import { buildTimeOptions } from './time-options.ts'

// Puts the computer's time zone back, so the one set in a test doesn't reach the next.
afterEach(() => vi.unstubAllEnvs())

// On the first row's day New York puts its clocks forward at 2 AM, so 09:00 is already four hours
// behind UTC and gives 13:00. The offset of midnight would give 14:00.
it.each([
  ['2024-03-10', '09:00', 'America/New_York', '2024-03-10T13:00:00.000Z'],
  ['2025-07-01', '09:00', 'Asia/Tokyo', '2025-07-01T00:00:00.000Z'],
  ['2025-07-01', '23:59', 'UTC', '2025-07-01T23:59:00.000Z']
])('on %s at %s in %s it is %s, and back', (day, time, userTimezone, moment) => {
  // With a time but no zone the text is read as local. The bare date would be read as UTC and fall
  // on the day before in zones to the west.
  const date = new Date(`${day}T00:00`)
  expect(convertLocalDateTimeToUTC({ date, time, userTimezone })).toBe(moment)
  expect(extractTimeFromISO(moment, userTimezone)).toBe(time)
  expect(parseISOToLocalDate(moment, userTimezone)).toEqual(date)
})

it('a time that the computer skips in spring stands in the zone of the picker', () => {
  vi.stubEnv('TZ', 'America/New_York')
  // Proves that the zone set above is in force: New York has no 02:30 that night, and the Date
  // moves on to 3. Otherwise the test could pass without meeting the gap.
  expect(new Date('2025-03-09T02:30').getHours()).toBe(3)
  const userTimezone = 'Europe/Berlin'
  const moment = convertLocalDateTimeToUTC({ date: new Date('2025-03-09T00:00'), time: '02:30', userTimezone })
  // Berlin changes its clocks later in March and is still one hour ahead of UTC.
  expect(moment).toBe('2025-03-09T01:30:00.000Z')
  expect(extractTimeFromISO(moment, userTimezone)).toBe('02:30')
  expect(formatDateTime(moment, DATE_TIME_FORMAT, userTimezone)).toBe('Mar 9, 2025 2:30 AM')
})

// The rows fail at different points: the first three by the pattern for times, the unknown zone by
// an error that is caught, and the last by its invalid date. All give an empty text.
it.each([
  ['2025-07-01', '9:00', 'UTC'],
  ['2025-07-01', '24:00', 'UTC'],
  ['2025-07-01', '09:00:00', 'UTC'],
  ['2025-07-01', '09:00', 'Nowhere/Land'],
  ['no day', '09:00', 'UTC']
])('there is no %s at %s in %s', (day, time, userTimezone) => {
  expect(convertLocalDateTimeToUTC({ date: new Date(`${day}T00:00`), time, userTimezone })).toBe('')
})

/**
 * One whole day in India, which is five and a half hours ahead of UTC, so its midnight is 18:30
 * UTC the day before.
 */
const india = { startRange: '2025-06-30T18:30:00.000Z', endRange: '2025-07-01T18:29:00.000Z', timezone: 'Asia/Kolkata' }
const day = { startRange: '2025-07-01T00:00:00.000Z', endRange: '2025-07-01T23:59:00.000Z', overflow: false, timezone: 'UTC' }

// The end of the range is not offered itself: in steps of a minute the list stops at 11:58 PM and
// has 1439 entries, not 1440. From 9:07 the first time is the next full quarter, and 9:15 AM to
// 11:45 PM makes 59.
it.each([
  ['a quarter of an hour', { interval: 15 }, 96, '12:00 AM', '11:45 PM'],
  ['a minute', { interval: 1 }, 1439, '12:00 AM', '11:58 PM'],
  ['nothing, which would never end,', { interval: 0 }, 1439, '12:00 AM', '11:58 PM'],
  ['a quarter from 9:07', { interval: 15, startRange: '2025-07-01T09:07:00.000Z' }, 59, '09:15 AM', '11:45 PM'],
  ['an hour by a clock half an hour off', { interval: 60, ...india }, 24, '12:00 AM', '11:00 PM'],
  ['an hour not before 18:00', { interval: 60, minDateTime: '2025-07-01T18:00:00.000Z' }, 6, '06:00 PM', '11:00 PM'],
  ['an hour on into the next day', { interval: 60, minDateTime: '2025-07-01T18:00:00.000Z', overflow: true }, 24, '06:00 PM', '05:00 PM']
])('offers times in steps of %s', (_step, range, count, first, last) => {
  const times = buildTimeOptions({ ...day, ...range })
  expect([times.length, times[0]?.label, times.at(-1)?.label]).toEqual([count, first, last])
  // The count alone would not show a moment that is offered twice.
  expect(new Set(times.map(({ value }) => value)).size).toBe(count)
})

const [first, third, fifth] = [1, 3, 5].map((date) => new Date(2025, 6, date)) as [Date, Date, Date]

// The calendar reports a first click as a range that starts and ends on the same day. Only the
// current range tells whether that begins a new one, clears the old one by its start, or starts
// afresh from its old end.
it.each([
  ['a first click', { from: first, to: first }, {}, { pending: { from: first, to: undefined } }],
  ['a second click elsewhere', { from: first, to: fifth }, {}, { committed: [first, fifth] }],
  ['the start of the range again', { from: first, to: first }, { from: first, to: fifth }, { committed: [] }],
  ['the end of the range again', { from: fifth, to: fifth }, { from: first, to: fifth }, { pending: { from: fifth, to: undefined } }],
  ['no range any more', undefined, { from: first, to: third }, { committed: [] }]
])('understands %s', (_click, reported, current, decision) => {
  expect(decideRange(reported, { from: undefined, ...current })).toEqual(decision)
})
