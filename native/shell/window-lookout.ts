import { on } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'
import type { WindowEvent } from 'x11'
import { parentPort } from '../utility-process/parent-port.ts'
import { answerOf, APPEARANCE_TIMEOUT_MS, PROPERTY_CHANGES, SIGNS_OF_BEING_SHOWN, WINDOW_CHANGES, X11Display } from './x11-display.ts'

// Catches the window whose class holds the first argument as it opens, and takes it off the screen before anybody sees it. The
// first message says that the window may open now, and the second one is its number, once nobody else has a hand on it.

/** Beyond any screen. */
const FAR_OFF = 30_000
/** Longer than a browser takes from naming a window's class to showing it. */
const SHOWING_LIMIT_MS = 1000
const RELEASE_POLL_MS = 10

const token = process.argv[2]!
const giveUp = (): never => process.exit(1)
setTimeout(giveUp, APPEARANCE_TIMEOUT_MS)
const display = await X11Display.connect(giveUp)
const { client, root } = display
const window = nextWindow()
client.ChangeWindowAttributes(root, { eventMask: WINDOW_CHANGES })
await display.settled()
parentPort.postMessage('ready')
parentPort.postMessage(await window.then(takeOff).catch(giveUp))

async function nextWindow(): Promise<{ window: number; left?: number }> {
  const leftEdges = new Map<number, number>()
  let showing: NodeJS.Timeout | undefined
  for await (const [{ name, wid, x }] of on(display.events, 'event') as AsyncIterable<[WindowEvent]>) {
    if (name === 'CreateNotify') {
      leftEdges.set(wid, x)
      // A program names the class of its window only after it has made the window.
      client.ChangeWindowAttributes(wid, { eventMask: PROPERTY_CHANGES })
    }
    if (!(await display.isOfClass(wid, token))) continue
    if (SIGNS_OF_BEING_SHOWN.includes(name)) {
      clearTimeout(showing)
      return { window: wid, left: leftEdges.get(wid) }
    }
    // The window comes up far off and without the window manager, and so takes the focus from nobody.
    client.ChangeWindowAttributes(wid, { overrideRedirect: 1 })
    client.ConfigureWindow(wid, { x: FAR_OFF })
    // A window manager that had been asked to show it, and had not come to that yet, leaves it alone now.
    showing ??= setTimeout(() => client.MapWindow(wid), SHOWING_LIMIT_MS)
  }
  return giveUp()
}

async function takeOff({ window, left }: { window: number; left?: number }): Promise<number> {
  display.unmap(window)
  if (left !== undefined) client.ConfigureWindow(window, { x: left })
  // On a busy machine the window manager can get hold of the window first. It puts it back when it lets go, wherever it is by then.
  while ((await answerOf<{ parent: number }>((done) => client.QueryTree(window, done))).parent !== root) await wait(RELEASE_POLL_MS)
  return window
}
