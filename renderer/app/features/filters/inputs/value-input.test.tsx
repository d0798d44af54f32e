/*
 * Renders the value editor for one field type, operator and stored value, works it by role and
 * name as a user would, and compares the complete list of onChange calls, so an extra call fails a
 * test just as a wrong value does.
 */
import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import type { FilterFieldType } from '../model/filter-field.ts'
import { ValueInput } from './value-input.tsx'

/**
 * The text has no zone, so it is read as local time and then written in UTC; the expected values
 * follow the zone of the machine. The day needs two digits to form a valid ISO date.
 */
const march = (day: number, time = '00:00') => new Date(`2025-03-${day}T${time}`).toISOString()

function edit(type: FilterFieldType, operator: string, value: unknown) {
  const onChange = vi.fn()
  renderSignedIn(<ValueInput field={{ id: 'field', label: 'Field', type }} {...{ operator, value, onChange }} />)
  return onChange
}

it('tells false as a value of its own', async () => {
  const onChange = edit('boolean', 'equals', true)
  await userEvent.click(screen.getByRole('combobox'))
  await userEvent.click(screen.getByRole('option', { name: 'False' }))
  expect(onChange.mock.calls).toEqual([[false, { false: 'False' }]])
})

it.each([
  ['is_before', march(10, '15:30'), march(20)],
  ['BETWEEN', [march(10), march(12)], [march(10), march(20, '23:59:59.999')]]
])('tells whole days for %s', async (operator, value, expected) => {
  const onChange = edit('date', operator, value)
  await userEvent.click(screen.getByRole('button', { name: /Mar 10/ }))
  await userEvent.click(screen.getByRole('button', { name: /March 20th/ }))
  expect(onChange.mock.calls).toEqual([[expected]])
})
