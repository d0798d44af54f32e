// @vitest-environment node
import { expect, it } from 'vitest'
import { DATE_OPERATORS, TEXT_OPERATORS } from '#packages/list-filter/index.ts'
import { clearValueOnOperatorChange, createEmptyCondition, isConditionComplete, isConditionCompleteHierarchical } from './condition.ts'
import { findFieldInHierarchy, getFieldHierarchicalLabel, type FieldNode, type FilterField } from './filter-field.ts'
import { getOperatorLabel } from './operators.ts'
import { createPreset, createRelativeDate } from './relative-dates.ts'

/**
 * The custom operators matter: with them, an operator's own expectsArray decides whether an empty
 * value is '' or [].
 */
const title: FilterField = { id: 'title', label: 'Title', type: 'text', customOperators: TEXT_OPERATORS }
const date: FilterField = { id: 'date', label: 'Date', type: 'custom', customOperators: DATE_OPERATORS }
const today = createRelativeDate('DAY', 0, 'START')

// Types are passed bare here, without a field. 'custom' then has no operators of its own and
// follows the standard ones, where 'include' takes a list, hence [].
it.each([
  ['text', 'include', 'contains', ''],
  ['date', 'include', 'is on', ''],
  ['select', 'include', 'is', ''],
  ['multiselect', 'include', 'includes', []],
  ['custom', 'include', 'includes', []],
  ['number', 'equals', 'equals', ''],
  ['boolean', 'equals', 'equals', false]
] as const)('begins a %s condition with its first operator and an empty value', (type, operator, label, value) => {
  // No ids in use are passed, so the id has no number at its end: 'x' and 'include' give
  // 'x__include'.
  expect(createEmptyCondition(type, 'x')).toMatchObject({ id: `x__${operator}`, operator, value })
  expect(getOperatorLabel(operator, type)).toBe(label)
})

// A value survives if its shape suits the new operator: 'a' stays under NE, and ['a'] under NIN. A
// change between single value and list empties it to '' or []. The relative date is a record, so
// GT clears it, and BETWEEN does not take it for a range. Operators that need no value reset to
// the default of the type, which is false for a boolean.
it.each<[string, unknown, FilterField, unknown]>([
  ['NE', 'a', title, 'a'],
  ['IN', 'a', title, []],
  ['NIN', ['a'], title, ['a']],
  ['EQ', ['a'], title, ''],
  ['BLANK', 'a', title, ''],
  ['GT', today, date, ''],
  ['BETWEEN', today, date, []],
  ['LT', createPreset('DAY', -7, 'DAY', 0), date, ''],
  ['is_blank', true, { ...title, type: 'boolean', customOperators: undefined }, false]
])('changes to %s from the value %j', (operator, value, field, kept) => {
  expect(clearValueOnOperatorChange(operator, value, field)).toEqual(kept)
})

// 0 and false are real values; '' and undefined are not. A list needs one entry, but 'between'
// needs exactly two, both filled in.
it.each<[string, unknown, boolean]>([
  ['EQ', '', false],
  ['EQ', undefined, false],
  ['EQ', 0, true],
  ['EQ', false, true],
  ['IN', [], false],
  ['BLANK', '', true],
  ['between', ['a', ''], false],
  ['between', ['a', 'b'], true],
  ['between', ['a', 'b', 'c'], false]
])('judges %s %j', (operator, value, isComplete) => {
  // The value is set after the condition is built, as createEmptyCondition would put in an empty
  // one.
  expect(isConditionComplete({ ...createEmptyCondition(title, 'title', operator), value }, [title])).toBe(isComplete)
})

it('finds a field deep in the tree, also by a base id that only it has', () => {
  const name: FilterField = { id: 'owner:name', label: 'Name', type: 'text' }
  const tree: FieldNode[] = [
    title,
    { type: 'group', id: 'a', label: 'Account', children: [{ type: 'group', id: 'o', label: 'Owner', children: [name] }] }
  ]
  expect(['owner:name', 'title', 'gone'].map((id) => getFieldHierarchicalLabel(tree, id))).toEqual([
    'Account > Owner > Name',
    'Title',
    'Unknown field'
  ])
  // No field has the id 'owner:other', but 'owner:name' is alone in sharing the base 'owner', so
  // it is found.
  expect(findFieldInHierarchy(tree, 'owner:other')).toBe(name)
  // With a second field on the same base the match is ambiguous, and none is returned.
  expect(findFieldInHierarchy([...tree, { ...name, id: 'owner:mail' }], 'owner:other')).toBeUndefined()
  // The value is filled in, yet the condition fails because its field is not in the tree.
  // isConditionComplete would accept it.
  expect(isConditionCompleteHierarchical({ ...createEmptyCondition('text', 'gone'), value: 'a' }, tree)).toBe(false)
})
