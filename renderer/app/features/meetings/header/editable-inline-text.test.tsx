/*
 * Drives the title field with fake timers and with saves that each test settles by hand. This puts
 * the pause before autosaving, the order of queued saves and the moment of a failure under the
 * test's control. The cases cover typing, leaving the page, titles that arrive from outside, and
 * the first press on a placeholder title.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { EditableInlineText } from './editable-inline-text.tsx'

let saves: { title: string; resolve(): void; reject(): void }[]
/**
 * Each promise stays open until the test settles it, which holds back the saves queued behind it.
 */
const onSave = (title: string) => new Promise<void>((resolve, reject) => saves.push({ title, resolve, reject }))
const sent = () => saves.map(({ title }) => title)
const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Meeting title' })
/**
 * Even 0 ms is of use: the wait lets settled promises run on to the next queued save.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

/**
 * Focus comes first, because the component treats a field without it as free to take the page's
 * title.
 */
function type(text: string): void {
  field().focus()
  fireEvent.change(field(), { target: { value: text } })
}

/**
 * Enter leads to the blur that commits the text, so no 500 ms pause is needed.
 */
async function enter(text: string): Promise<void> {
  type(text)
  fireEvent.keyDown(field(), { key: 'Enter' })
  await pass(0)
}

beforeEach(() => {
  saves = []
  vi.useFakeTimers()
})
afterEach(() => {
  // Unmounting clears a pending autosave, so it has to happen while the fake clock that set it is
  // still in place.
  cleanup()
  vi.useRealTimers()
})

it('saves once after a pause, trimmed, and never an empty or unchanged title', async () => {
  render(<EditableInlineText value="Old" onSave={onSave} />)
  // Trimmed, this equals the saved title, and the next one is empty; neither is sent.
  await enter('Old  ')
  await enter(' ')
  expect(field().value).toBe('Old')

  type('New ')
  await pass(499)
  expect(sent()).toEqual([])
  await pass(1)
  saves[0]!.resolve()
  // Trims to the title just saved, so it only tidies the field.
  await enter('New  ')
  expect([sent(), field().value]).toEqual([['New'], 'New'])
})

it('saves one title after the other, each to the meeting that it was typed for', async () => {
  const { rerender } = render(<EditableInlineText value="Old" onSave={onSave} />)
  await enter('One')
  await enter('Two')
  expect(sent()).toEqual(['One'])
  const saveOther = vi.fn()
  rerender(<EditableInlineText value="Other" onSave={saveOther} />)
  // A failed save must not block the queue: "Two" still goes out, through the callback it was
  // typed under.
  saves[0]!.reject()
  await pass(0)
  expect(sent()).toEqual(['One', 'Two'])
  expect(saveOther).not.toHaveBeenCalled()
})

it('goes on with the newest title after a save that took long', async () => {
  render(<EditableInlineText value="Old" onSave={onSave} />)
  // "Two" and "Three" wait behind "One". When their turn comes, "Two" is no longer the newest and
  // is skipped.
  for (const title of ['One', 'Two', 'Three']) await enter(title)
  saves[0]!.reject()
  await pass(0)
  expect([sent(), field().value]).toEqual([['One', 'Three'], 'Three'])
})

it('saves at once what was typed when the page is about to go, before the drafts are written', async () => {
  const sentByThen: string[][] = []
  const writeDrafts = () => sentByThen.push(sent())
  // Registered before the component mounts, yet it must run after the component's own listener,
  // which uses the capture phase.
  addEventListener('beforeunload', writeDrafts)
  onTestFinished(() => removeEventListener('beforeunload', writeDrafts))
  render(<EditableInlineText value="Old" onSave={onSave} />)
  const leave = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  leave()
  await enter('One')
  type('Two')
  leave()
  expect(sentByThen).toEqual([[], ['One', 'Two']])
  // What is on its way would take its place.
  type('Old')
  // "Old" equals the saved title but not the queued "One", so it is sent all the same.
  leave()
  expect(sent()).toEqual(['One', 'Two', 'Old'])
})

it('leaves a title alone that came while only the keyboard was in the field', async () => {
  const { rerender } = render(<EditableInlineText value="Old" onSave={onSave} />)
  field().focus()
  rerender(<EditableInlineText value="By a colleague" onSave={onSave} />)
  // The untouched text has followed the new value, so neither leaving nor the blur sends "Old"
  // back.
  dispatchEvent(new Event('beforeunload', { cancelable: true }))
  act(() => field().blur())
  await pass(500)
  expect([sent(), field().value]).toEqual([[], 'By a colleague'])
})

it('falls back after a failure unless the user has typed on, and sends a failed title again', async () => {
  render(<EditableInlineText value="Old" onSave={onSave} />)
  await enter('New')
  saves[0]!.reject()
  await pass(0)
  expect(field().value).toBe('Old')

  // The failure set the queued title back to "Old"; without that, the same title would count as a
  // repeat.
  await enter('New')
  type('Newer')
  saves[1]!.reject()
  await pass(0)
  expect(field().value).toBe('Newer')
  await enter('New')
  expect(sent()).toEqual(['New', 'New', 'New'])
})

it('takes a title from the page only while nobody is typing', async () => {
  const { rerender } = render(<EditableInlineText value="Old" onSave={onSave} />)
  rerender(<EditableInlineText value="Renamed" onSave={onSave} />)
  expect(field().value).toBe('Renamed')
  type('Mine')
  rerender(<EditableInlineText value="Theirs" onSave={onSave} />)
  await pass(500)
  expect([sent(), field().value]).toEqual([['Mine'], 'Mine'])
})

it('selects a title that nobody has chosen whole at the first press, and leaves any other as it is', () => {
  // fireEvent returns false when the default was prevented, so true means that the component made
  // the selection itself.
  const press = (detail: number) => !fireEvent.mouseDown(field(), { detail })
  const { rerender } = render(<EditableInlineText value="Untitled meeting" placeholder="Untitled meeting" onSave={onSave} />)
  const selected = () => field().value.slice(field().selectionStart!, field().selectionEnd!)
  expect([press(1), selected(), document.activeElement]).toEqual([true, 'Untitled meeting', field()])
  // The second press of a double-click would select one word.
  expect([press(2), press(1)]).toEqual([true, false])
  field().blur()
  rerender(<EditableInlineText value="Tidewell" placeholder="Untitled meeting" onSave={onSave} />)
  expect(press(1)).toBe(false)
})
