import { act, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { create } from 'zustand'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { createEmptyFilter, type AdvancedFilterValue } from '../model/filter-groups.ts'
import { createEmptyCondition } from '../model/condition.ts'
import type { FilterField } from '../model/filter-field.ts'
import { AdvancedFilterPopover } from './advanced-filter-popover.tsx'

const fields: FilterField[] = [{ id: 'amount', label: 'Amount', type: 'number' }]
const amountIs = (value: number) => ({ ...createEmptyCondition('number', 'amount'), value })
const press = (name: string | RegExp) => userEvent.click(screen.getAllByRole('button', { name })[0]!)
const amounts = () => screen.queryAllByRole<HTMLInputElement>('spinbutton').map(({ value }) => value)

async function show(elements: AdvancedFilterValue['elements']) {
  const useValue = create(() => ({ value: { ...createEmptyFilter(), elements } }))
  const onChange = vi.fn((value: AdvancedFilterValue) => useValue.setState({ value }))
  const Owner = () => <AdvancedFilterPopover {...{ fields, onChange }} value={useValue().value} syncValueWhileOpen />
  renderSignedIn(<Owner />)
  await press(/^Advanced filter/)
  return { onChange, setOutside: (value: AdvancedFilterValue) => act(() => useValue.setState({ value })) }
}

it('begins with one row, keeps it through its own echo, and tells only what is complete', async () => {
  const { onChange, setOutside } = await show([])
  expect(onChange.mock.calls).toEqual([[createEmptyFilter()]])
  await userEvent.click(screen.getByRole('combobox', { name: 'Select field...' }))
  await userEvent.click(screen.getByRole('option', { name: 'Amount' }))
  await press('Add group')
  await userEvent.type(screen.getByRole('spinbutton'), '1.05')
  expect(onChange.mock.lastCall![0].elements).toMatchObject([{ fieldId: 'amount', value: 1.05 }])
  screen.getByText('All of the following are true...')

  setOutside({ ...createEmptyFilter(), elements: [amountIs(7)] })
  expect(amounts()).toEqual(['7'])
})

it('clones groups up to the limit, each with values of its own, and drops one with its last condition', async () => {
  const { onChange } = await show([{ type: 'group', id: 'g', operator: 'OR', conditions: [amountIs(1)] }])
  for (let count = 1; count < 5; count++) await press('Clone group')
  expect(screen.queryByRole('button', { name: 'Clone group' })).toBeNull()
  screen.getByText(/^Group limit reached/)
  await userEvent.type(screen.getAllByRole('spinbutton')[1]!, '2')
  await press('Remove condition')
  expect(amounts()).toEqual(['12', '1', '1', '1'])
  expect(screen.queryByText(/^Group limit reached/)).toBeNull()

  await press('Clear all')
  expect(onChange.mock.lastCall).toEqual([createEmptyFilter()])
  expect(screen.getAllByRole('button', { name: 'Remove condition' })).toHaveLength(1)
})
