/*
 * Drives a rendered `Combobox` with keys, typing and clicks, and checks what its owner is told,
 * which rows and badges show and where the focus lies. `show` renders it with four letters and a
 * shared `onValueChange` mock, which is cleared before each test, while the tree is unmounted
 * after it. The small queries read the page anew at each call, so they can be repeated after every
 * step. Steps within a test build on each other: what one selects or closes is where the next
 * begins.
 */
import { cleanup, render, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { TooltipProvider } from '../tooltip/tooltip.tsx'
import type { ComboboxOption, ComboboxValue } from './combobox-option.ts'
import type { ComboboxProps } from './combobox-props.ts'
import { Combobox } from './combobox.tsx'

const user = userEvent.setup()
const onValueChange = vi.fn()
beforeEach(() => onValueChange.mockClear())
afterEach(cleanup)

/**
 * The label differs from the value, so a test can tell which of them is shown or reported:
 * `option('a')` has the value `a` and the label `The a`.
 */
const option = (value: ComboboxValue, more: Partial<ComboboxOption> = {}): ComboboxOption => ({ value, label: `The ${value}`, ...more })
const letters = ['a', 'b', 'c', 'd'].map((letter) => option(letter))

function show(props: ComboboxProps) {
  // The test's props come last and can replace the letters or the callback.
  return render(<Combobox aria-label="Letters" options={letters} onValueChange={onValueChange} {...props} />, { wrapper: TooltipProvider })
}

/**
 * The name tells the trigger from the search field, to which cmdk gives the same role.
 */
const trigger = () => screen.getByRole('combobox', { name: 'Letters', hidden: true })
const rows = () => screen.queryAllByRole('option').map((row) => row.textContent)
/**
 * In cmdk `aria-selected` marks the row that the keys stand on, not the value that is chosen.
 */
const highlighted = () => screen.queryAllByRole('option').find((row) => row.getAttribute('aria-selected') === 'true')?.textContent
const isOpen = () => screen.queryByRole('dialog') !== null
/**
 * Reads the labels of all controls in the trigger, so a clear icon would be listed along with the
 * remove buttons.
 */
const badges = () =>
  within(trigger())
    .queryAllByRole('button', { hidden: true })
    .map((control) => control.getAttribute('aria-label'))

describe('one value', () => {
  it('is chosen by keyboard alone', async () => {
    const onOpenChange = vi.fn()
    show({ mode: 'single', onOpenChange })
    await user.tab()
    await user.keyboard('{Enter}')
    expect(rows()).toEqual(['The a', 'The b', 'The c', 'The d'])
    await user.keyboard('{ArrowDown}{Enter}')
    // `lastCall` holds the arguments, and the one argument is a list even in single mode, hence
    // the double brackets.
    expect(onValueChange.mock.lastCall).toEqual([['b']])
    expect(trigger().textContent).toBe('The b')
    expect(isOpen()).toBe(false)
    expect(document.activeElement).toBe(trigger())

    // It opens again at the chosen option, and choosing that changes nothing.
    await user.keyboard(' ')
    expect(highlighted()).toBe('The b')
    await user.keyboard('{Enter}')
    expect(trigger().textContent).toBe('The b')
    await user.keyboard('{Backspace}')
    expect(onValueChange.mock.lastCall).toEqual([[]])
    // Two openings and two closings: choosing `b` again closes the list too, and Backspace on the
    // closed trigger does not open it.
    expect(onOpenChange.mock.calls.flat()).toEqual([true, false, true, false])
  })

  it('is found by typing, and Escape leaves everything as it was', async () => {
    show({ mode: 'single', defaultValue: ['a'] })
    await user.click(trigger())
    await user.keyboard('e c')
    // The search runs across the blank: of the four labels only `The c` contains "e c".
    expect(rows()).toEqual(['The c'])
    await user.keyboard('{Escape}')
    expect(isOpen()).toBe(false)
    await user.click(trigger())
    expect(rows()).toHaveLength(4)
    expect(onValueChange).not.toHaveBeenCalled()
  })

  it('may lie in a list below another option', async () => {
    const onNavigate = vi.fn()
    show({
      mode: 'single',
      options: [
        option('title'),
        option('account', { onNavigate, children: [option('name'), option('owner')] }),
        option('none', { children: [] })
      ]
    })
    await user.click(trigger())
    // End lands on `none`, whose empty `children` still make it a nested option. Enter there
    // neither chooses it nor leaves the level, so three rows remain.
    await user.keyboard('{End}{Enter}')
    expect(rows()).toHaveLength(3)
    await user.keyboard('acc{Enter}')
    expect(onNavigate).toHaveBeenCalledOnce()
    expect(rows()).toEqual(['The name', 'The owner'])
    await user.keyboard('{ArrowDown}{Enter}')
    expect(trigger().textContent).toBe('The account > The owner')

    // The next time the list opens where the value is, and "Back" answers to Enter as any button does.
    await user.keyboard('{Enter}')
    expect(highlighted()).toBe('The owner')
    // Enter bubbles from this button to the command list, which would take it for the highlighted
    // row if the header did not stop it.
    screen.getByRole('button', { name: 'Back' }).focus()
    await user.keyboard('{Enter}')
    expect(rows()).toHaveLength(3)
    // Typing works at once because the button vanished with its level and the new list took over
    // the lost focus.
    await user.keyboard('tit')
    expect(rows()).toEqual(['The title'])
  })

  it('may be out of reach, and says why', async () => {
    show({ mode: 'single', options: [option('a'), option('b', { disabled: true })], renderDisabledTooltipText: 'Only for admins' })
    await user.click(trigger())
    await user.hover(screen.getByText('The b'))
    expect((await screen.findByRole('tooltip')).textContent).toBe('Only for admins')
    await user.click(screen.getByText('The b'))
    expect(onValueChange).not.toHaveBeenCalled()
  })

  it('keeps its blanks, as its owner knows it by them', async () => {
    show({ mode: 'single', options: [option(' West')] })
    await user.click(trigger())
    await user.keyboard('{Enter}')
    expect(onValueChange.mock.lastCall).toEqual([[' West']])
  })
})

describe('several values', () => {
  it('stand first from the next opening on, but do not move under the pointer', async () => {
    show({ defaultValue: ['c'] })
    await user.click(trigger())
    expect(rows()).toEqual(['The c', 'The a', 'The b', 'The d'])
    // The first Enter takes back `c`, which is highlighted on opening. End then moves to `d`, and
    // the second Enter chooses it.
    await user.keyboard('{Enter}{End}{Enter}')
    expect(onValueChange.mock.calls).toEqual([[[]], [['d']]])
    expect(rows()).toEqual(['The c', 'The a', 'The b', 'The d'])
    // Escape hands the focus back to the trigger, so Enter opens the list again, and only now is
    // `d` moved to the front.
    await user.keyboard('{Escape}{Enter}')
    expect(rows()).toEqual(['The d', 'The a', 'The b', 'The c'])
  })

  it('show as chips in the order of the options, each with its way out', async () => {
    show({ defaultValue: ['d', 'b', 'a', 'gone'], maxCount: 2 })
    expect(trigger().textContent).toBe('The aThe b+ 1')
    await user.click(screen.getByRole('button', { name: 'Remove The b' }))
    // The owner's list keeps its own order and the value `gone`, although the trigger shows
    // neither.
    expect(onValueChange.mock.lastCall).toEqual([['d', 'a', 'gone']])
    expect(isOpen()).toBe(false)
    screen.getByRole('button', { name: 'Remove The a' }).focus()
    await user.keyboard('{Enter}')
    expect(badges()).toEqual(['Remove The d'])
  })

  it('are cleared together, except for disabled ones', async () => {
    show({ options: [option('a'), option('b', { disabled: true })], defaultValue: ['a', 'b'], allowClear: true })
    await user.click(trigger())
    await user.click(screen.getByRole('button', { name: 'Clear all' }))
    expect(onValueChange.mock.lastCall).toEqual([['b']])
    expect(isOpen()).toBe(false)
    // The footer's button went away with the list, so the icon in the trigger is back for the
    // disabled value that remains.
    await user.click(screen.getByRole('button', { name: 'Clear selection' }))
    expect(onValueChange.mock.lastCall).toEqual([[]])
    expect(isOpen()).toBe(false)
  })

  it('follow their owner, who may refuse a change', async () => {
    // The mock does not write the change back, so `value` stays `['a']` and the badges must not
    // move.
    show({ value: ['a'] })
    await user.click(trigger())
    await user.keyboard('{End}{Enter}')
    expect(onValueChange.mock.lastCall).toEqual([['a', 'd']])
    expect(badges()).toEqual(['Remove The a'])
  })
})

describe('values of the user', () => {
  const onCreate = vi.fn()
  beforeEach(() => onCreate.mockClear())

  // An owner that stores what it is told, so that a word created in one step is part of `value` in
  // the next.
  function Words() {
    const [words, setWords] = useState<ComboboxValue[]>([])
    const change = (changed: ComboboxValue[]) => {
      onValueChange(changed)
      setWords(changed)
    }
    return (
      <Combobox aria-label="Letters" mode="tags" allowCreate options={letters} value={words} onValueChange={change} onCreate={onCreate} />
    )
  }

  it('are created by Enter as typed, also if they are a part of an option', async () => {
    render(<Words />, { wrapper: TooltipProvider })
    await user.click(trigger())
    await user.keyboard('The{Enter}')
    // Blanks alone create nothing. Enter takes the highlighted option `a` instead, which is why
    // `onCreate` has a single call.
    await user.keyboard('   {Enter}')
    expect(onCreate.mock.calls.flat()).toEqual(['The'])
    expect(onValueChange.mock.lastCall).toEqual([['The', 'a']])
    // The badge of an option stands before that of a created word, though the word was added
    // first.
    expect(badges()).toEqual(['Remove The a', 'Remove The'])
  })

  it('are created by a click once, and never taken away by it', async () => {
    show({ mode: 'tags', allowCreate: true, onCreate, value: ['new'] })
    await user.click(trigger())
    await user.keyboard(' new ')
    // The typed text is trimmed to `new`, which is selected already. A row that toggled would
    // report an empty list here.
    await user.click(screen.getByRole('option'))
    expect(onCreate.mock.calls.flat()).toEqual(['new'])
    expect(onValueChange.mock.calls.flat()).not.toContainEqual([])
  })

  it('are not made of half a word that an input method is still composing', async () => {
    render(<Words />, { wrapper: TooltipProvider })
    await user.click(trigger())
    await user.keyboard('かいぎ')
    // Built by hand, as the Enter has to count as part of a composition. It must bubble, because
    // React listens at the root.
    const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
    Object.defineProperty(enter, 'isComposing', { value: true })
    document.activeElement!.dispatchEvent(enter)
    expect(onCreate).not.toHaveBeenCalled()
  })

  it('leave an option in a group an option', async () => {
    show({ mode: 'tags', allowCreate: true, onCreate, options: [option('group', { options: letters })] })
    await user.click(trigger())
    // The heading of the group is not a row, so the highlight starts at its first option, `a`.
    await user.keyboard('{Enter}')
    expect(onValueChange.mock.lastCall).toEqual([['a']])
    expect(onCreate).not.toHaveBeenCalled()
  })
})

describe('a combobox that is out of use', () => {
  it('takes the focus but no change while disabled', async () => {
    show({ disabled: true, defaultValue: ['a'], allowClear: true })
    await user.tab()
    expect(document.activeElement).toBe(trigger())
    await user.keyboard('{Enter}{Backspace}')
    await user.click(trigger())
    expect(isOpen()).toBe(false)
    expect(badges()).toEqual([])
    expect(onValueChange).not.toHaveBeenCalled()
  })

  it('shows rows that cannot be chosen while it loads', () => {
    // Opened through `open`, since a loading trigger is disabled and could not do it.
    show({ loading: true, open: true })
    expect(screen.getAllByRole('option')).toHaveLength(5)
    expect(trigger()).toHaveProperty('disabled', true)
  })
})

it('is opened and closed by its owner, and tells when it closes', () => {
  const onBlur = vi.fn()
  const props = { 'aria-label': 'Letters', options: letters, onBlur }
  const { rerender } = render(<Combobox {...props} open />, { wrapper: TooltipProvider })
  expect(isOpen()).toBe(true)
  rerender(<Combobox {...props} open={false} />)
  expect(isOpen()).toBe(false)
  expect(onBlur).toHaveBeenCalledOnce()
})

it('walks through a long list of which it draws only a part', async () => {
  // happy-dom lays nothing out.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(350)
  const times = Array.from({ length: 1440 }, (_, minute) => option(minute, { disabled: minute === 1439 }))
  show({ mode: 'single', virtual: true, options: times, defaultValue: [720] })
  await user.click(trigger())
  expect(screen.getAllByRole('option').length).toBeLessThan(30)
  expect(highlighted()).toBe('The 720')
  // Minute 1439 is disabled, so End stops at 1438. ArrowDown finds nothing further and stays
  // there, and ArrowUp goes to 1437.
  await user.keyboard('{End}{ArrowDown}{ArrowUp}')
  const scroller = screen.getByRole('listbox').querySelector('.overflow-y-auto')!
  scroller.dispatchEvent(new Event('scroll'))
  await screen.findByRole('option', { name: 'The 1437' })
  expect(highlighted()).toBe('The 1437')
  await user.keyboard('{Enter}')
  expect(onValueChange.mock.lastCall).toEqual([[1437]])

  // What is found stands at the top, wherever the list was.
  await user.keyboard('{Enter}the 71{Enter}')
  // "the 71" fits 71 and 710 to 719, in any case of letters. The first of them is highlighted,
  // although the list had opened far below it.
  expect(onValueChange.mock.lastCall).toEqual([[71]])
  vi.restoreAllMocks()
})
