/*
 * Tests the toolbar through its rendered controls: the pause of the deferred search, the fields
 * and callbacks of the sorter, and `moveSortRow` on its own. The bare import loads the sorter
 * ahead of the toolbar's lazy import of the same module. The sorter tests still wait for the real
 * trigger, since the toolbar first shows a fallback.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, onTestFinished, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { moveSortRow, type SortField, type SortFieldDefinition } from '../model/sort-order.ts'
import { ListViewToolbar } from './list-view-toolbar.tsx'
import '../sorter/regular-sorter.tsx'

it('tells of a search once the typing pauses, and only if it is another one', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const [onChange, onPendingChange] = [vi.fn(), vi.fn()]
  renderSignedIn(<ListViewToolbar filterProps={false} searchProps={{ deferUpdates: true, onChange, onPendingChange }} />)
  for (const burst of [
    ['a', 'ab'],
    ['abc', 'ab']
  ]) {
    // Each keystroke comes 299 ms after the one before, which starts the wait again; the extra
    // millisecond after the burst completes 300. The second burst ends on `ab`, which was already
    // told.
    for (const value of burst) {
      fireEvent.change(screen.getByRole('textbox'), { target: { value } })
      act(() => void vi.advanceTimersByTime(299))
    }
    act(() => void vi.advanceTimersByTime(1))
  }
  expect(onPendingChange).toHaveBeenCalledTimes(4)
  // The start that goes with the search is that of `a`, the first keystroke of the burst, and not
  // that of `ab`.
  expect(onChange.mock.calls).toEqual([['ab', onPendingChange.mock.calls[0]![1]]])
})

it('sorts by each field at most once', async () => {
  const fields: SortFieldDefinition[] = [
    { type: 'field', id: 'name', label: 'Name' },
    { type: 'field', id: 'secret', label: 'Secret', disabled: true },
    { type: 'group', id: 'account', label: 'Account', children: [{ type: 'field', id: 'size', label: 'Size' }] }
  ]
  const onChange = vi.fn<(value: SortField[]) => void>()
  const order = () => onChange.mock.lastCall![0].map(({ fieldId, direction }) => `${fieldId} ${direction}`)
  const choose = async (...names: RegExp[]) => {
    await userEvent.click(screen.getByRole('combobox', { name: 'Select field...' }))
    // Counted before any click, as opening a group changes what is listed.
    const offered = screen.getAllByRole('option').length
    for (const name of names) await userEvent.click(screen.getByRole('option', { name }))
    return offered
  }
  renderSignedIn(<ListViewToolbar filterProps={false} sortProps={{ fields, onChange }} />)
  await userEvent.click(await screen.findByRole('button', { name: 'Sort', expanded: false }, { timeout: 30_000 }))
  // `Name` and the group `Account` are offered; `Secret` is disabled, and `Size` appears only once
  // its group is opened.
  expect(await choose(/Account/, /Size/)).toBe(2)
  await userEvent.click(screen.getByRole('button', { name: /Ascending/ }))
  await userEvent.click(screen.getByTestId('sorter-add-field'))
  // `Size` is taken, which empties `Account`, so only `Name` is left.
  expect(await choose(/Name/)).toBe(1)
  expect(order()).toEqual(['size desc', 'name asc'])
  // Two rows are far below the limit of five, but both selectable fields are in use.
  expect(screen.queryByTestId('sorter-add-field')).toBeNull()
  await userEvent.click(screen.getByTestId('sorter-clear-all'))
  expect(order()).toEqual([])
  screen.getByRole('combobox', { name: 'Select field...' })
})

it('tells of the old field before the new one, which keeps the direction', async () => {
  const fields: SortFieldDefinition[] = [{ type: 'field', id: 'name', label: 'Name' }]
  // The field `gone` is not among `fields`, so its label can only come from the value.
  const value: SortField[] = [{ id: 'row', fieldId: 'gone', fieldLabel: 'Fax', direction: 'desc' }]
  const heard: string[] = []
  const sortProps = {
    fields,
    value,
    onChange: (order: SortField[]) => heard.push(`order [${order.map(({ fieldId }) => fieldId).join()}]`),
    onSortAdded: (fieldId: string, direction: string) => heard.push(`added ${fieldId} ${direction}`),
    onSortRemoved: (fieldId: string) => heard.push(`removed ${fieldId}`)
  }
  renderSignedIn(<ListViewToolbar filterProps={false} sortProps={sortProps} />)
  await userEvent.click(await screen.findByRole('button', { name: 'Sort, 1 applied', expanded: false }, { timeout: 30_000 }))
  await userEvent.click(screen.getByRole('combobox', { name: 'Fax' }))
  await userEvent.click(screen.getByRole('option', { name: /Name/ }))
  await userEvent.click(screen.getByTestId('remove-sort-row-row'))
  expect(heard).toEqual(['removed gone', 'order [name]', 'added name desc', 'removed name', 'order []'])
  screen.getByRole('combobox', { name: 'Select field...' })
})

it('leaves an empty sort row at the end whatever is dragged', () => {
  const rows = ['a', '', 'b', 'c'].map((id) => ({ id, direction: 'asc' as const, isEmpty: !id }))
  // Among the filled rows, moving `a` onto `c` gives `b`, `c`, `a`; the empty row then goes last,
  // though it stood second.
  expect(moveSortRow(rows, 'a', 'c')?.map(({ id }) => id)).toEqual(['b', 'c', 'a', ''])
  expect(moveSortRow(rows, 'a', '')).toBeUndefined()
})
