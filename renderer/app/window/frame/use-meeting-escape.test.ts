/*
 * Tests the decision whether Escape belongs to something other than the meeting page, without
 * mounting the hook or navigating.
 */
import { afterEach, expect, it } from 'vitest'
import { shouldIgnoreMeetingEscape } from './use-meeting-escape.ts'

// The check searches the whole document, so an open layer left behind would decide the next test
// too.
afterEach(() => document.body.replaceChildren())

/** Presses Escape on the element marked `data-pressed`, or else on the page. */
function isIgnored(page: string): boolean {
  document.body.innerHTML = page
  // The event keeps its target after the dispatch, so the check can read it afterwards.
  const event = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true })
  const target = document.querySelector('[data-pressed]') ?? document.body
  target.dispatchEvent(event)
  return shouldIgnoreMeetingEscape(event)
}

// Rows without `data-pressed` press the body, so there the search for open layers decides and not
// the target.
it.each([
  ['on the page', '<button data-pressed></button>', false],
  ['beside a closed menu', '<div role="menu" data-state="closed"></div>', false],
  ['beside a collapsed dock', '<div data-testid="dock-shell" data-state="collapsed"></div>', false],
  ['in the notes', '<div contenteditable="true"><p data-pressed></p></div>', true],
  ['in a dialog', '<div role="dialog"><button data-pressed></button></div>', true],
  ['beside an open menu', '<div role="menu" data-state="open"></div>', true],
  ['beside an expanded dock', '<div data-testid="dock-shell" data-state="expanded"></div>', true]
])('Escape %s', (_, page, ignored) => {
  expect(isIgnored(page)).toBe(ignored)
})

it('leaves Escape to whoever has handled it', () => {
  // Never dispatched, it has no target, so `defaultPrevented` alone decides. Without `cancelable`,
  // `preventDefault` would do nothing.
  const event = new KeyboardEvent('keydown', { key: 'Escape', cancelable: true })
  event.preventDefault()
  expect(shouldIgnoreMeetingEscape(event)).toBe(true)
})
