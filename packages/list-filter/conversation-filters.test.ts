/*
 * Checks how the user's conditions become backend filters, first one by one and then in groups
 * with the search text. The second part builds its expected tests with `conditionToValueFilter`,
 * so it rests on the first and checks only the grouping.
 */
import { describe, expect, it } from 'vitest'
import { buildConversationControlFilters, conditionToValueFilter } from './conversation-filters.ts'

const TITLE = JSON.stringify({ path: ['title'] })
const STARTS_AT = JSON.stringify({ path: ['starts_at'] })
const ACCOUNT = JSON.stringify({ relationship_id: 'dca__meeting__to__account', field: { path: ['id'] } })

describe('conditionToValueFilter', () => {
  const range = {
    filter_value_type: 'date_range',
    start: { unit: 'DAY', offset: -7, boundary: 'START' },
    end: { unit: 'DAY', offset: 0, boundary: 'END' }
  }

  // Each row names a value as set and as sent. Text keeps its outer blanks, 0 and false count as
  // values, a Date becomes an ISO string, and BLANK sends null whatever was left over.
  it.each([
    ['a text as typed', TITLE, 'EQ', ' Renewal ', ' Renewal '],
    ['records', ACCOUNT, 'IN', ['a1', 'a2'], ['a1', 'a2']],
    ['zero', TITLE, 'GT', 0, 0],
    ['an unchecked box', TITLE, 'IN', [false], [false]],
    ['a range of dates', STARTS_AT, 'BETWEEN', range, range],
    ['a date', STARTS_AT, 'EQ', new Date('2025-03-04T22:00:00Z'), '2025-03-04T22:00:00.000Z'],
    ['nothing where none is wanted', TITLE, 'BLANK', 'left over', null]
  ])('sends %s', (_, fieldId, operator, value, sent) => {
    const field: unknown = JSON.parse(fieldId)
    expect(conditionToValueFilter({ fieldId, operator, value })).toEqual({ filter_type: 'VALUE', field, operator, value: sent })
  })

  // A list counts as empty when it has no entry besides blank strings.
  it.each([undefined, null, '', '  ', [], ['', ' ']])('drops a condition with the value %j', (value) => {
    expect(conditionToValueFilter({ fieldId: TITLE, operator: 'EQ', value })).toBeUndefined()
  })
})

describe('buildConversationControlFilters', () => {
  const includes = { fieldId: ACCOUNT, operator: 'IN', value: ['a'] }
  const excludes = { fieldId: ACCOUNT, operator: 'NIN', value: ['b'] }
  const empty = { fieldId: TITLE, operator: 'EQ', value: '' }
  const [sentIncludes, sentExcludes] = [includes, excludes].map(conditionToValueFilter)

  it('gives one filter for each field that has a complete condition', () => {
    // The first two groups keep two tests each and are joined by their operator. The third keeps
    // one, which is sent without a composite around it, and the fourth keeps none and gives no
    // filter. The search text of one blank adds nothing, so three filters remain.
    const elements = [
      { operator: 'AND' as const, conditions: [includes, excludes] },
      { operator: 'OR' as const, conditions: [includes, empty, excludes] },
      { operator: 'OR' as const, conditions: [empty, excludes] },
      { operator: 'AND' as const, conditions: [empty] }
    ]
    expect(buildConversationControlFilters({ elements }, ' ')).toEqual([
      { filter_type: 'COMPOSITE', all_of: [sentIncludes, sentExcludes] },
      { filter_type: 'COMPOSITE', any_of: [sentIncludes, sentExcludes] },
      sentExcludes
    ])
  })

  it('looks for the search text in title and description, its letters as typed', () => {
    // The blanks around the search text are gone, but its capital stays.
    const leaf = (name: string) => ({ filter_type: 'VALUE', field: { path: [name] }, operator: 'CONTAINS', value: 'Acme' })
    expect(buildConversationControlFilters({ elements: [] }, ' Acme ')).toEqual([
      { filter_type: 'COMPOSITE', any_of: [leaf('title'), leaf('description')] }
    ])
  })
})
