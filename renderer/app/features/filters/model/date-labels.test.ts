// @vitest-environment node
import { expect, it } from 'vitest'
import { isDateLikeString, parseCivilDate } from './civil-dates.ts'
import { DATE_RANGE_PRESETS, formatDateRangeLabel, formatRelativeDateLabel } from './date-labels.ts'
import { areDateRangesEqual, createDateRange, createPreset, createRelativeDate } from './relative-dates.ts'

it.each([
  ['DAY', -1, 'Yesterday'],
  ['DAY', -5, 'Last 5 days'],
  ['WEEK', -1, 'Last week'],
  ['WEEK', -3, '3 weeks ago'],
  ['MONTH', 2, '2 months from now']
] as const)('names %s %i', (unit, offset, label) => {
  expect(formatRelativeDateLabel(createRelativeDate(unit, offset, 'END'))).toBe(label)
})

// Ranges whose ends share a unit and have one end at offset 0 get the rolling form, hence "Last 1
// week" and not "Last week". The last row mixes a fixed start with a relative end, which is
// neither a dynamic nor a static range.
it.each([
  [createPreset('WEEK', -1, 'WEEK', 0), 'Last 1 week'],
  [createPreset('YEAR', 0, 'YEAR', 2), 'Next 2 years'],
  [createPreset('MONTH', -2, 'MONTH', -1), 'Start of 2 months ago to End of last month'],
  [createPreset('DAY', -3, 'DAY', -3), '3 days ago (start) to 3 days ago (end)'],
  [createPreset('DAY', -1, 'WEEK', 0), 'Start of yesterday to End of this week'],
  [{ ...createPreset('DAY', 0, 'DAY', 0), start: '2025-03-01' }, 'Custom date range']
])('names a range: %#', (range, label) => {
  expect(formatDateRangeLabel(range)).toBe(label)
})

it('shows each preset under the name by which it was chosen, and knows it again', () => {
  // Five units with three whole ranges each make 15, and the four rolling day ranges bring it to
  // 19.
  expect(DATE_RANGE_PRESETS).toHaveLength(19)
  for (const { label, value } of DATE_RANGE_PRESETS) {
    expect(formatDateRangeLabel(value)).toBe(label)
    // The clone shares no object with the table, so a match has to come from content. A length of
    // 1 also proves that no two presets are equal.
    expect(DATE_RANGE_PRESETS.filter((other) => areDateRangesEqual(other.value, structuredClone(value)))).toHaveLength(1)
  }
})

it('keeps a civil date on its day in every time zone', () => {
  const march = createDateRange('2025-03-01', '2025-03-31')
  expect(formatDateRangeLabel(march, 'America/Denver', true)).toBe('Mar 1, 2025 - Mar 31, 2025')
  // Without the civil flag the text is read as midnight UTC, which in Denver is still the evening
  // of the day before.
  expect(formatDateRangeLabel(march, 'America/Denver')).toBe('Feb 28, 2025 - Mar 30, 2025')
  expect(parseCivilDate('2025-02-30').getTime()).toBeNaN()
  expect(parseCivilDate('2025-03-05T10:00')).toEqual(new Date(2025, 2, 5))
  const texts = ['2025-03-05', '2025-03-05T10:00:00Z', '2025-3-5', '2025-03-05 10:00', '2025-13-01']
  // The three that fail lack zero padding, have a space in place of the T, or name a thirteenth
  // month.
  expect(texts.filter(isDateLikeString)).toEqual(texts.slice(0, 2))
})
