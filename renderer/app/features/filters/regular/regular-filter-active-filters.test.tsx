/*
 * Mounts the row of badges with the real provider and controller, and drives it as a user would.
 * `show` plays the owner: it passes each reported filter back as the value and returns a function
 * that reads the last report. The assertions therefore compare what the owner was told, in which
 * incomplete conditions are missing, with what stands on the page.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, it } from 'vitest'
import { DATE_OPERATORS, REFERENCE_OPERATORS } from '#packages/list-filter/index.ts'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { createEmptyCondition } from '../model/condition.ts'
import type { FilterField } from '../model/filter-field.ts'
import { createEmptyRegularFilter, type RegularFilterValue } from '../model/regular-filter.ts'
import { createPreset } from '../model/relative-dates.ts'
import { RegularFilterActiveFilters } from './regular-filter-active-filters.tsx'
import { RegularFilterProvider } from './regular-filter-provider.tsx'

/**
 * Values are the lower-cased labels, so a filter holds `demo` where a badge reads "Demo".
 */
const options = ['Demo', 'Pilot', 'Won'].map((label) => ({ value: label.toLowerCase(), label }))
const stage: FilterField = { id: 'stage', label: 'Stage', type: 'multiselect', customOperators: REFERENCE_OPERATORS, options }
/**
 * The minimum and the step decide which typed numbers count: 15 fits both, 157 is no multiple of
 * 5.
 */
const amount: FilterField = { id: 'amount', label: 'Amount', type: 'number', suffix: '€', min: 0, step: 5 }
const date: FilterField = { id: 'date', label: 'Date', type: 'custom', customOperators: DATE_OPERATORS }
const name: FilterField = { id: 'name', label: 'Name', type: 'text' }
/**
 * Only `name` sits inside a group, which is why its badge reads "Account > Name".
 */
const fields = [stage, amount, date, { type: 'group' as const, id: 'account', label: 'Account', children: [name] }]

/** Shows a filter on one field, and gives the operators and values that its owner was last told. */
function show(field: FilterField, tests: [operator: string, value: unknown][], readOnly = false) {
  const conditions = tests.map(([operator, value]) => ({ ...createEmptyCondition(field, field.id, operator), value }))
  // Lives outside the component, so that the returned function sees the newest report and not the
  // value of one render.
  let applied: RegularFilterValue = {
    ...createEmptyRegularFilter(),
    elements: [{ type: 'group', id: 'g', fieldId: field.id, operator: 'AND', conditions }]
  }
  function Owner() {
    const [value, setValue] = useState(applied)
    return (
      <RegularFilterProvider {...{ fields, value, readOnly }} onChange={(filter) => setValue((applied = filter))}>
        <RegularFilterActiveFilters />
      </RegularFilterProvider>
    )
  }
  renderSignedIn(<Owner />)
  // Evaluated at each call. Ids are left out, so the tests don't depend on how they are made.
  return () => applied.elements.flatMap((group) => group.conditions.map(({ operator, value }) => [operator, value]))
}

/**
 * Throws unless exactly one badge is shown, so a test with two fields can't use it.
 */
const badge = () => screen.getByTitle(/Click to configure/)

// Two chosen stages and one "is blank" make 3 values. A condition with an empty list is
// incomplete, yet "is blank" with one is not, and 0 counts as a value. Month 2 is March, as months
// start at zero. The text `constructor` is also a name that plain objects inherit, so a careless
// lookup by key would show here.
it.each<[FilterField, [string, unknown][], string]>([
  [stage, [['IN', ['demo']]], 'Stage includes any Demo'],
  [
    stage,
    [
      ['IN', ['demo', 'won']],
      ['BLANK', '']
    ],
    'Stage (3 values)'
  ],
  [stage, [['BLANK', []]], 'Stage is blank'],
  [stage, [['IN', []]], 'Stage (incomplete)'],
  [amount, [['is_greater_than', 0]], 'Amount is greater than 0 €'],
  [date, [['BETWEEN', createPreset('DAY', -7, 'DAY', 0)]], 'Date is within Last 7 days'],
  [date, [['LT', new Date(2025, 2, 5).toISOString()]], 'Date is before Mar 5, 2025'],
  [name, [['include', 'constructor']], 'Account > Name contains constructor']
])('sums up a field on its badge: %#', (field, tests, words) => {
  show(field, tests)
  expect(badge().title).toBe(`${words}. Click to configure.`)
})

it('takes chosen values away one by one, and keeps the last condition for the next choice', async () => {
  const applied = show(stage, [
    ['IN', ['demo', 'pilot']],
    ['NIN', ['won']]
  ])
  await userEvent.click(badge())
  await userEvent.click(screen.getByTitle('Remove includes any Demo'))
  // `won` is the only value of its condition, so the whole condition leaves the report.
  await userEvent.click(screen.getByTitle('Remove excludes all Won'))
  expect(applied()).toEqual([['IN', ['pilot']]])
  // The report is now empty, but the panel stays open and its operators can still be chosen.
  await userEvent.click(screen.getByTitle('Remove includes any Pilot'))
  expect(applied()).toEqual([])
  await userEvent.click(screen.getByRole('button', { name: 'is blank' }))
  await userEvent.click(screen.getByRole('button', { name: 'is not blank' }))
  expect(applied().map(([operator]) => operator)).toEqual(['BLANK', 'NBLANK'])

  const addCondition = screen.getByRole<HTMLButtonElement>('button', { name: 'Add condition' })
  await userEvent.click(addCondition)
  // With these two additions the button has to end up disabled.
  await userEvent.click(addCondition)
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Add condition' }).disabled).toBe(true)
})

it('puts what is typed before the panel of a new field opens into its value', async () => {
  const applied = show(stage, [['IN', ['demo']]])
  await userEvent.click(screen.getByRole('button', { name: 'Add filter' }))
  // Fires synchronously, so the next line still runs before the timer in `handleAddNewFieldGroup`
  // opens the panel. A `userEvent` click would wait in between.
  fireEvent.click(await screen.findByRole('option', { name: 'Amount' }))
  // The element that `valueKeys.take()` has focused to catch early keys.
  const early = document.activeElement as HTMLTextAreaElement
  early.value = '15'
  const value = await screen.findByRole('spinbutton')
  await waitFor(() =>
    expect(applied()).toEqual([
      ['IN', ['demo']],
      ['equals', 15]
    ])
  )
  // The caret has moved into the number box, and the catching element has left the document.
  expect([document.activeElement, early.isConnected]).toEqual([value, false])
})

it('keeps a text that is typed just before the panel closes, and drops a field that is left empty', async () => {
  const applied = show(name, [['include', '']])
  await userEvent.click(badge())
  // Escape closes the panel while the box still has the focus. `changeOpen` blurs it first, which
  // hands in "Oak" before the field is judged as abandoned.
  await userEvent.type(screen.getByRole('textbox'), 'Oak{Escape}')
  expect(applied()).toEqual([['include', 'Oak']])
  await userEvent.click(badge())
  await userEvent.clear(screen.getByRole('textbox'))
  await userEvent.keyboard('{Escape}')
  // No complete condition is left at closing, so the group is removed and its badge with it.
  await waitFor(() => expect(screen.queryByTitle(/Click to configure/)).toBeNull())
})

it('lets a number be typed through digits that are not allowed, and shows what counts afterwards', async () => {
  const applied = show(amount, [['equals', '']])
  await userEvent.click(badge())
  const box = screen.getByRole<HTMLInputElement>('spinbutton')
  await userEvent.type(box, '-157')
  // The minus is refused because the minimum is 0. After "15" the 7 stays visible, but 157 misses
  // the step, so 15 remains the applied value.
  expect([box.value, applied()]).toEqual(['157', [['equals', 15]]])
  await userEvent.tab()
  // Leaving the box replaces the typed text by the applied number.
  expect(box.value).toBe('15')
})

it('offers nothing but a look while it is read-only', () => {
  show(stage, [['IN', ['demo']]], true)
  // Neither "Add filter" nor "Clear filters" may be there, only the badge itself.
  expect(screen.getAllByRole('button')).toEqual([badge()])
})
