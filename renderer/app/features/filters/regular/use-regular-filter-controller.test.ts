/*
 * Runs the controller without a page, against an owner that logs each callback and keeps the
 * reported filter as its value. `edit` makes one change and returns just the messages it caused,
 * in order, so both the content and the sequence are checked.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { REFERENCE_OPERATORS } from '#packages/list-filter/index.ts'
import type { FilterField } from '../model/filter-field.ts'
import { createEmptyRegularFilter } from '../model/regular-filter.ts'
import { useRegularFilterController } from './use-regular-filter-controller.ts'

const fieldId = 'stage'
const fields: FilterField[] = [{ id: fieldId, label: 'Stage', type: 'multiselect', customOperators: REFERENCE_OPERATORS }]

function control() {
  const heard: string[] = []
  // A plain variable: the hook sees a new value only when it renders again.
  let value = createEmptyRegularFilter()
  const { result, rerender } = renderHook(() =>
    useRegularFilterController({
      fields,
      value,
      onChange(filter) {
        value = filter
        const operators = filter.elements.flatMap(({ conditions }) => conditions.map(({ operator }) => operator))
        // An empty report reads `apply` alone.
        heard.push(['apply', ...operators].join(' '))
      },
      onFieldAdded: () => heard.push('field added'),
      onConditionAdded: () => heard.push('condition added'),
      onConditionValueChanged: () => heard.push('value changed')
    })
  )
  return {
    result,
    /** Gives what the owner heard of it. */
    edit(change: (controller: typeof result.current) => void) {
      act(() => change(result.current))
      return heard.splice(0)
    },
    // Hands in a new object that was never reported, and has to rerender because nothing inside
    // the hook changed.
    clearFromOutside() {
      value = createEmptyRegularFilter()
      rerender()
    }
  }
}

it('applies a condition as soon as it is complete, also one that is complete when it is added', () => {
  const { edit } = control()
  expect(edit((filter) => filter.handleAddNewFieldGroup({ fieldId: 'gone' }))).toEqual([])
  expect(edit((filter) => filter.handleAddNewFieldGroup({ fieldId }))).toEqual(['field added'])
  const picked = { fieldId, conditionId: 'stage__IN', updates: { value: ['demo'] } }
  expect(edit((filter) => filter.handleUpdateCondition(picked))).toEqual(['apply IN', 'value changed'])
  expect(edit((filter) => filter.handleAddCondition({ fieldId }))).toEqual(['condition added'])
  // The condition added before still lacks a value and stays out of the report. This one gets "is
  // blank", which needs none, so the report follows the notice at once.
  expect(edit((filter) => filter.handleAddCondition({ fieldId }))).toEqual(['condition added', 'apply IN BLANK'])
  expect(edit((filter) => filter.handleResetFieldGroup({ fieldId }))).toEqual(['apply'])
})

it('keeps what is incomplete when the owner passes its report back, and not when the owner sets a filter of its own', () => {
  const { result, edit, clearFromOutside } = control()
  edit((filter) => filter.handleAddNewFieldGroup({ fieldId }))
  // The report is empty, as the group has no value yet. When it comes back as the owner's value,
  // it must not wipe the group.
  expect(edit((filter) => filter.handleUpdateFieldGroupOperator({ fieldId, operator: 'OR' }))).toEqual(['apply'])
  expect(result.current.selectedFieldIds).toEqual([fieldId])
  // No report is pending now, so the owner's value replaces the working filter.
  clearFromOutside()
  expect(result.current.selectedFieldIds).toEqual([])
})
