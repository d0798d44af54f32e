/*
 * Drives `MultiInput` through the keyboard and mouse as a user would, and reads the result from
 * the list in the open panel and from the calls of `onValueChange`. The spy is shared by the tests
 * and cleared before each, so the exact call lists hold only for the test at hand.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import { MultiInput, type MultiInputProps } from './multi-input.tsx'

const user = userEvent.setup()
const onValueChange = vi.fn()
beforeEach(() => onValueChange.mockClear())
afterEach(cleanup)

/**
 * Tab reaches the trigger as the first control on the page, and Enter opens the panel, whose field
 * then has the focus for the keys that follow.
 */
async function open(props: MultiInputProps = {}) {
  render(<MultiInput onValueChange={onValueChange} {...props} />, { wrapper: TooltipProvider })
  await user.tab()
  await user.keyboard('{Enter}')
}
const field = () => screen.getByRole('textbox', { name: 'Add new item' }) as HTMLInputElement
const items = () => screen.queryAllByRole('listitem').map((item) => item.textContent)

it('takes one item after the other, each once', async () => {
  await open()
  // The second entry is trimmed to "a", which is listed already. It is refused, and its text stays
  // in the field with its spaces.
  await user.keyboard('a{Enter} a {Enter}')
  expect(items()).toEqual(['a'])
  expect(field().value).toBe(' a ')
  await user.clear(field())
  // Commas and semicolons don't split an entry, and one of spaces alone adds nothing.
  await user.keyboard('A, b;{Enter}  {Enter}')
  expect(items()).toEqual(['a', 'A, b;'])
  await user.click(screen.getByRole('button', { name: 'Remove a' }))
  expect(onValueChange.mock.calls).toEqual([[['a']], [['a', 'A, b;']], [['A, b;']]])
})

it('is full at its limit', async () => {
  await open({ maxItems: 1 })
  await user.keyboard('a{Enter}')
  expect(field().disabled).toBe(true)
  await user.click(screen.getByRole('button', { name: 'Remove a' }))
  expect(field().disabled).toBe(false)
  expect(document.activeElement === field()).toBe(true)
})

it('still has a half typed item when it opens again', async () => {
  await open()
  await user.keyboard('North{Escape}')
  await vi.waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
  // The first Enter opens the panel from the trigger, the second adds the text that was kept.
  await user.keyboard('{Enter}{Enter}')
  expect(items()).toEqual(['North'])
})

it('takes nothing from an input method that is still composing', async () => {
  await open()
  await user.keyboard('かいぎ')
  const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
  Object.defineProperty(enter, 'isComposing', { value: true })
  field().dispatchEvent(enter)
  expect(onValueChange).not.toHaveBeenCalled()
})

it('leaves the items to an owner who holds them', async () => {
  // The owner never stores the new list, so "b" is reported but not shown. The field empties all
  // the same, as its text belongs to the component.
  await open({ value: ['a'] })
  await user.keyboard('b{Enter}')
  expect(onValueChange.mock.lastCall).toEqual([['a', 'b']])
  expect(items()).toEqual(['a'])
  expect(field().value).toBe('')
})
