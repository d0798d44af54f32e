/*
 * Tests who has the focus after a press while the user was writing. The writer gets the focus
 * first, then something beside it is clicked, and the active element is compared.
 */
import { renderHook } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it } from 'vitest'
import { useStrayPresses } from './use-stray-presses.ts'

it.each([
  ['a margin', '<div data-pressed></div>', true],
  ['a button', '<button data-pressed>Stop</button>', false],
  ['a button in a part that leaves the keyboard alone', '<div data-leaves-keyboard><button data-pressed>Stop</button></div>', true],
  ['a button that is off', '<button disabled><svg data-pressed></svg>Resume</button>', true],
  ["a toast's button", '<ol><li data-sonner-toast tabindex="0"><button data-pressed>Close</button></li></ol>', true],
  ['a text to read', '<p data-pressed>We have a budget.</p>', true]
])('tells where the keyboard is after a press on %s', async (_, page, isLeft) => {
  // The listeners sit on the window, so replacing the body's content afterwards does not remove
  // them.
  renderHook(() => useStrayPresses())
  document.body.innerHTML = `<textarea></textarea>${page}`
  const writer = document.querySelector('textarea')!
  writer.focus()
  // `userEvent` sends the whole sequence of pointer and mouse events and moves the focus as a
  // browser would. The hook works on `pointerdown`, `mousedown` and `pointerup`, so a lone click
  // event would test nothing.
  await userEvent.click(document.querySelector('[data-pressed]')!)
  expect(document.activeElement === writer).toBe(isLeft)
})

// No note is open here, so the focus has to come back to the writer itself.
it('gives the keyboard back to a text that is no note, such as a summary', async () => {
  renderHook(() => useStrayPresses())
  document.body.innerHTML = '<div contenteditable="true" tabindex="0"></div><p></p>'
  const writer = document.querySelector('div')!
  writer.focus()
  await userEvent.click(document.querySelector('p')!)
  expect(document.activeElement).toBe(writer)
})
