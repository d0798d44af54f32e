/*
 * Plays the panel by calling the exported methods of a menu directly, with no bus in between.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Variant } from '@jellybrick/dbus-next'
import { expect, it, vi } from 'vitest'
import { BusMenu } from './bus-menu.ts'

interface AsPanelCalls {
  GetLayout(id: number): [number, [number, object, Variant<[id: number, properties: { label: Variant }]>[]]]
  Event(id: number, event: string): void
}

it('runs the entry that the user saw, though the menu has changed since, and writes any title as it stands', async () => {
  const [open, quit] = [vi.fn(), vi.fn()]
  const menu = new BusMenu()
  const panel = menu.exported as unknown as AsPanelCalls
  const meeting = { label: 'q3_plan\0\nreview', click: open }
  menu.replace([meeting, { label: 'Quit', click: quit }])
  const [id, { label }] = panel.GetLayout(0)[1][2][0]!.value
  expect(label.value).toBe('q3__plan review')

  expect(menu.replace([meeting, { label: 'Quit', click: quit }])).toBe(false)
  // The first two calls number the entries 1 and 2. This one gives Quit number 3 and keeps the old
  // entries as the former ones, so number 1 still finds the meeting.
  expect(menu.replace([{ label: 'Quit', click: quit }])).toBe(true)
  panel.Event(id, 'hovered')
  panel.Event(id, 'clicked')
  // The menu runs a click in a setImmediate callback, so neither handler has been called before
  // this turn.
  await nextTurn()
  expect(open).toHaveBeenCalledOnce()
  expect(quit).not.toHaveBeenCalled()
})
