import { fireEvent, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useStrayPresses } from './use-stray-presses.ts'

it.each([
  ['a margin', '<div data-pressed></div>', true],
  ['a button', '<button data-pressed>Stop</button>', false],
  ['a button in a part that leaves the keyboard alone', '<div data-leaves-keyboard><button data-pressed>Stop</button></div>', true],
  ['a button that is off', '<button disabled><svg data-pressed></svg>Resume</button>', true],
  ["a toast's button", '<ol><li data-sonner-toast tabindex="0"><button data-pressed>Close</button></li></ol>', true],
  ['a text to select', '<p data-pressed>We have a budget.</p>', false]
])('a press on %s', (_, page, keepsKeyboard) => {
  renderHook(() => useStrayPresses())
  document.body.innerHTML = `<div contenteditable="true" tabindex="0"></div>${page}`
  document.querySelector<HTMLElement>('[contenteditable]')!.focus()
  const pressed = document.querySelector('[data-pressed]')!
  // As in a browser, what is off gets no event of the mouse.
  const press = pressed.closest(':disabled') ? fireEvent.pointerDown : fireEvent.mouseDown
  expect(!press(pressed)).toBe(keepsKeyboard)
})
