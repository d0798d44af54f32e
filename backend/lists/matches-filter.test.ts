/*
 * Checks matchesFilter against one small record and a fixed present moment. A table pairs each
 * field, operator and operand with the expected answer, and a last test nests filters in each
 * other. Times are built from local parts, as the filter code counts days in local time, so the
 * table doesn't depend on the time zone of the machine.
 */
import { describe, expect, it } from 'vitest'
import { allOf, anyOf, fieldFilter, type FieldReference, type FilterOperator, type FilterValue } from '#packages/list-filter/index.ts'
import { matchesFilter, type FieldContent } from './matches-filter.ts'

/** A Wednesday. */
const now = new Date(2026, 3, 15, 10, 30)

/**
 * Months count from zero, so 3 is April. The parts are local, but the resulting text is in UTC.
 */
const at = (...parts: [number, number, number, number?, number?, number?, number?]) => new Date(...parts).toISOString()

const record: Record<string, unknown> = {
  title: 'Pilot with Tidewell',
  amount: 0,
  is_private: false,
  empty: null,
  blank: ' ',
  people: ['ada', 'Ben'],
  nobody: [],
  starts_at: at(2026, 3, 15, 9)
}

const relative = (offset: number, boundary: 'START' | 'END', unit: 'DAY' | 'WEEK' = 'DAY'): FilterValue => ({
  filter_value_type: 'relative_date',
  unit,
  offset,
  boundary
})

/**
 * The cast merely quiets the type checker: units such as QUARTER reach the filter unchanged. The
 * start means the first moment of its unit and the end the last one.
 */
const range = (start: [string, number], end: [string, number]): FilterValue => ({
  filter_value_type: 'date_range',
  start: { unit: start[0] as 'DAY', offset: start[1], boundary: 'START' },
  end: { unit: end[0] as 'DAY', offset: end[1], boundary: 'END' }
})

/**
 * Blank values are dropped before comparing, so a negated operator holds for an empty field while
 * LT doesn't. Week 0 runs from Monday 13 to Sunday 19 April. The last two rows differ in their
 * end: the bare date 2026-04-15 lasts until 23:59:59.999 and includes nine o'clock, while the time
 * stamp of that midnight is taken exactly and leaves it out.
 */
const cases: [string, FilterOperator, FilterValue | null, boolean][] = [
  ['title', 'EQ', 'Pilot with Tidewell', true],
  ['title', 'EQ', 'Pilot', false],
  ['title', 'NE', 'Pilot', true],
  ['title', 'CONTAINS', 'tidewell', true],
  ['title', 'NCONTAINS', 'tidewell', false],
  ['title', 'STARTS_WITH', 'pilot', true],
  ['title', 'ENDS_WITH', 'pilot', false],
  ['title', 'IN', ['Other', 'Pilot with Tidewell'], true],
  ['title', 'NIN', ['Other'], true],
  ['empty', 'NE', 'x', true],
  ['empty', 'NIN', ['x'], true],
  ['empty', 'NCONTAINS', 'x', true],
  ['empty', 'LT', 5, false],
  ['empty', 'BLANK', null, true],
  ['blank', 'BLANK', null, true],
  ['nobody', 'BLANK', null, true],
  ['amount', 'BLANK', null, false],
  ['is_private', 'NBLANK', null, true],
  ['is_private', 'IN', [false], true],
  ['amount', 'GTE', 0, true],
  ['amount', 'GT', 0, false],
  ['people', 'CONTAINS', 'ada', true],
  ['people', 'CONTAINS', 'ad', false],
  ['people', 'CONTAINS', ['zoe', 'ben'], true],
  ['people', 'NCONTAINS', ['zoe', 'ben'], false],
  ['starts_at', 'GT', '2026-01-01T00:00:00Z', true],
  ['starts_at', 'LTE', at(2026, 3, 15, 9), true],
  ['starts_at', 'LT', at(2026, 3, 15, 9), false],
  // People choose days, which arrive as their first moment.
  ['starts_at', 'EQ', at(2026, 3, 15), true],
  ['starts_at', 'EQ', at(2026, 3, 14), false],
  ['starts_at', 'NE', at(2026, 3, 15), false],
  ['starts_at', 'GTE', relative(0, 'START'), true],
  ['starts_at', 'LTE', relative(0, 'END'), true],
  ['starts_at', 'GT', relative(0, 'END'), false],
  ['starts_at', 'LT', relative(0, 'START', 'WEEK'), false],
  ['starts_at', 'BETWEEN', range(['DAY', -7], ['DAY', 0]), true],
  ['starts_at', 'BETWEEN', range(['DAY', -7], ['DAY', -1]), false],
  ['starts_at', 'BETWEEN', range(['WEEK', 0], ['WEEK', 0]), true],
  ['starts_at', 'BETWEEN', range(['WEEK', 1], ['WEEK', 1]), false],
  ['starts_at', 'BETWEEN', range(['QUARTER', 0], ['QUARTER', 0]), true],
  ['starts_at', 'BETWEEN', range(['MONTH', -1], ['MONTH', -1]), false],
  ['starts_at', 'BETWEEN', range(['YEAR', 0], ['YEAR', 0]), true],
  ['starts_at', 'BETWEEN', { filter_value_type: 'date_range', start: '2026-04-15', end: '2026-04-15' }, true],
  ['starts_at', 'BETWEEN', { filter_value_type: 'date_range', start: at(2026, 3, 14), end: at(2026, 3, 15) }, false]
]

/**
 * Wrapping and flattening turns one value into a list of one and leaves a list as it is; null
 * becomes [null], which the filter drops as blank. The isList flag decides how CONTAINS compares:
 * "ad" isn't found among people, though it would be found inside the text "ada".
 */
const read = (field: FieldReference): FieldContent => {
  const value = 'path' in field ? record[field.path[0] ?? ''] : undefined
  return { values: [value].flat(), isList: Array.isArray(value) }
}

describe('a filter', () => {
  it.each(cases)('%s %s %j: %s', (field, operator, value, expected) => {
    expect(matchesFilter(fieldFilter(field, operator, value), read, now)).toBe(expected)
  })

  // In the second expectation the outer filter has one true member, so the false nested one must
  // decide.
  it('joins others, to any depth', () => {
    const yes = fieldFilter('amount', 'EQ', 0)
    const no = fieldFilter('amount', 'EQ', 1)
    expect(matchesFilter(allOf(yes, anyOf(no, yes)), read, now)).toBe(true)
    expect(matchesFilter(allOf(yes, anyOf(no)), read, now)).toBe(false)
  })
})
