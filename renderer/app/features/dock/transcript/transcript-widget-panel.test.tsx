/*
 * Drives the toolbar and the list together through the panel, with keys and clicks, and reads the
 * outcome from the DOM. Each test renders its own panel with `show`, whose readers query the
 * container anew at every call and so see the state after the latest key. The cases cover
 * searching, the reach of the shortcut, copying, and how long transcripts are drawn and walked
 * through.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { TranscriptDisplayEntry } from '#packages/transcript-view/index.ts'
import { TranscriptWidgetPanel } from './transcript-widget-panel.tsx'

const line = (speaker: string, text: string, at = 0): TranscriptDisplayEntry => ({
  speaker,
  text,
  at,
  source: 'live',
  isFinal: true,
  isSelf: false
})
/**
 * The second line has the word twice in different case, and "Aaa" lets matches overlap. Times are
 * in milliseconds: 70,000 is copied as 1:10.
 */
const TALK = [line('Ann', 'The price is fair.'), line('Bo', 'Aaa, the PRICE of a price.', 65_000), line('Bo', 'Goodbye.', 70_000)]

// Without a layout there would be room for no row.
beforeEach(() => {
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(300)
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(50)
})
// Also takes the panel's key listener off the window, or an earlier panel would answer the next
// test's shortcut.
afterEach(cleanup)

function show(entries: TranscriptDisplayEntry[]) {
  const view = render(<TranscriptWidgetPanel entries={entries} isLoading={false} emptyLabel="Listening…" onMinimize={() => {}} />)
  const textsOf = (selector: string) => [...view.container.querySelectorAll(selector)].map(({ textContent }) => textContent)
  return {
    user: userEvent.setup(),
    // Rows are told by `aria-expanded`, so the toolbar's buttons don't count as lines.
    lines: () => textsOf('[aria-expanded]'),
    marks: () => textsOf('mark'),
    count: () => textsOf('[aria-live]')[0]
  }
}

it('finds lines by speaker and text, and marks what matches', async () => {
  const { user, lines, marks, count } = show(TALK)
  await user.keyboard('{Control>}f{/Control} price ')
  // The spaces around the query are trimmed. "price" then stands once in Ann's line and twice in
  // Bo's: two lines, three marks.
  expect([lines().length, count(), marks()]).toEqual([2, '2', ['price', 'PRICE', 'price']])

  // The shortcut selects the query, so typing replaces it.
  await user.keyboard('{Meta>}F{/Meta}aa')
  // Matches don't overlap: "Aaa" gives one mark for its first two letters, and no second one from
  // the middle.
  expect(marks()).toEqual(['Aa'])
  await user.keyboard('{Control>}f{/Control}bo good')
  // The query spans the joined speaker and text, "Bo Goodbye.", so the line is found, but the text
  // alone doesn't hold it and nothing is marked.
  expect([lines(), marks()]).toEqual([['Goodbye.'], []])
  await user.keyboard('!')
  screen.getByText('No matching transcript lines')

  await user.keyboard('{Escape}')
  expect(lines()).toHaveLength(3)
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Search transcript' }))
})

it('leaves the find shortcut to a dialog, and to other combinations', () => {
  show(TALK)
  render(<div role="dialog" />)
  // The event bubbles up to the window with the dialog still as its target, which is what the
  // listener looks at.
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'f', ctrlKey: true })
  fireEvent.keyDown(document.body, { key: 'F', ctrlKey: true, shiftKey: true })
  expect(screen.queryByRole('searchbox')).toBeNull()
})

it('copies one line, or all of them whatever the search', async () => {
  const { user } = show(TALK)
  await user.keyboard('{Control>}f{/Control}goodbye')
  await user.click(screen.getByRole('button', { name: /Goodbye/ }))
  await user.click(screen.getByRole('button', { name: 'Copy transcript line' }))
  await screen.findByRole('button', { name: 'Transcript line copied' })
  expect(await navigator.clipboard.readText()).toBe('[1:10] Bo: Goodbye.')

  await user.click(screen.getByRole('button', { name: 'Copy transcript' }))
  // The search still shows one line, yet all three are copied.
  expect((await navigator.clipboard.readText()).split('\n')).toHaveLength(3)
})

it('draws only a few of thousands of lines', () => {
  const { lines } = show(Array.from({ length: 5000 }, (_, index) => line('Ann', `Line ${index}`)))
  // The lower bound matters too: a list that drew nothing would otherwise pass.
  expect(lines().length).toSatisfy((drawn: number) => drawn > 0 && drawn < 40)
})

it('is one stop for Tab, and the arrow keys go through all of it', async () => {
  const { user } = show(Array.from({ length: 500 }, (_, index) => line('Ann', `Line ${index}`)))
  const place = () => document.activeElement?.textContent
  screen.getByRole('button', { name: 'Minimize recording widget' }).focus()
  await user.tab()
  const first = place()
  expect(first).toMatch(/^Line/)
  await user.keyboard('{ArrowUp}{ArrowDown}')
  // Up and down cancel out only away from the first line, where ArrowUp has nowhere to go.
  expect(place()).toBe(first)
  await user.keyboard('{End}{ArrowDown}{ArrowUp}')
  expect(place()).toBe('Line 498')
  await user.keyboard('{Home}{ArrowUp}{ArrowDown}')
  expect(place()).toBe('Line 1')
  await user.tab()
  expect(place()).not.toMatch(/^Line/)
  await user.tab({ shift: true })
  // Tabbing back in returns to the line that was left, not to the first.
  expect(place()).toBe('Line 1')
})
