import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import type { Locator, Page } from 'playwright-core'
import type { Point, Rectangle } from '#native/shell/geometry.ts'
import { eventually } from './running-app.ts'

export const NUB = 'Kiroa floating widget'

export function xdotool(...args: (string | number)[]): string {
  return execFileSync('xdotool', args.map(String), { encoding: 'utf8' }).trim()
}

/** Where a floating window stands, if it is on the screen. The window manager's lists know nothing of it. */
export function floatingBounds(title: string): Rectangle | undefined {
  const windows = execFileSync('xwininfo', ['-root', '-children'], { encoding: 'utf8' })
  for (const [, id, ...numbers] of windows.matchAll(new RegExp(`(0x\\w+) "${title}": \\(\\) +(\\d+)x(\\d+)\\+(-?\\d+)\\+(-?\\d+)`, 'g'))) {
    const [width = 0, height = 0, x = 0, y = 0] = numbers.map(Number)
    if (spawnSync('xwininfo', ['-id', id!], { encoding: 'utf8' }).stdout.includes('IsViewable')) return { x, y, width, height }
  }
  return undefined
}

/** No pointer stays on the very same pixel. */
let nudge = 0

type Move = (to: Point) => unknown
const byX11: Move = ({ x, y }) => xdotool('mousemove', x, y)

/** Brings the real pointer to an element of a floating window, and waits until the element knows it. */
export async function pointAt(title: string, element: Locator, move = byX11): Promise<Point> {
  return await eventually(() => pointOnceAt(title, element, move))
}

/** Does so if the window is there and the element knows it at once. */
export async function pointOnceAt(title: string, element: Locator, move: Move): Promise<Point | undefined> {
  const [box, window] = [await element.boundingBox(), floatingBounds(title)]
  if (!box || !window) return undefined
  const at = { x: Math.round(window.x + box.x + box.width / 2) + (nudge++ % 2), y: Math.round(window.y + box.y + box.height / 2) }
  await move(at)
  await wait(50)
  return (await element.evaluate((node) => node.matches(':hover'))) ? at : undefined
}

/** The testing library has every page believe that it has the keyboard. From now on, this one knows the truth. */
export async function useRealFocus(page: Page): Promise<void> {
  const session = await page.context().newCDPSession(page)
  for (const enabled of [true, false]) await session.send('Emulation.setFocusEmulationEnabled', { enabled })
}

/** Another program's window, which takes the keyboard and tells of every click that it gets. */
export async function openOtherProgram(): Promise<{ clicks: () => number; hasKeyboard: () => boolean; close: () => void }> {
  const program = spawn('stdbuf', ['-oL', 'xev', '-name', 'Other program', '-event', 'button'], { stdio: ['ignore', 'pipe', 'ignore'] })
  let heard = ''
  program.stdout.on('data', (text: Buffer) => (heard += text.toString()))
  const id = await eventually(() => /Outer window is (0x\w+)/.exec(heard)?.[1])
  const hasKeyboard = (): boolean => Number(xdotool('getwindowfocus')) === Number(id)
  await eventually(hasKeyboard)
  execFileSync('wmctrl', ['-i', '-r', id, '-b', 'add,fullscreen'])
  return { clicks: () => heard.split('ButtonPress').length - 1, hasKeyboard, close: () => void program.kill() }
}
