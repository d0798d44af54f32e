/*
 * Checks when `Input` offers its clear button, and what a press on it does to text, focus and
 * suffix.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, describe, expect, it } from 'vitest'
import { Input, type InputProps } from './input.tsx'

afterEach(cleanup)

/**
 * Keeps the value as an owner would, so that clearing really empties the field. The props come
 * last, so a test's own `value` replaces the state.
 */
function Field(props: InputProps) {
  const [value, setValue] = useState<InputProps['value']>('Weekly')
  return <Input value={value} onChange={(event) => setValue(event.target.value)} clearable suffix="min" {...props} />
}

describe('a clearable input', () => {
  it.each(['{Enter}', ' '])('is emptied from the keyboard by "%s" and keeps the focus', async (key) => {
    render(<Field />)
    expect(screen.queryByText('min')).toBeNull()
    screen.getByRole('button', { name: 'Clear' }).focus()
    await userEvent.keyboard(key)
    const field = screen.getByRole<HTMLInputElement>('textbox')
    expect(field.value).toBe('')
    expect(document.activeElement).toBe(field)
    expect(screen.queryByRole('button')).toBeNull()
    expect(screen.getByText('min')).toBeTruthy()
  })

  // Zero counts as empty because the button depends on `Boolean(value)`. The suffix then keeps its
  // place.
  it.each([{ disabled: true }, { value: 0 }, { value: '' }])('offers nothing to clear with %o', (props) => {
    render(<Field {...props} />)
    expect(screen.queryByRole('button')).toBeNull()
    expect(screen.getByText('min')).toBeTruthy()
  })
})
