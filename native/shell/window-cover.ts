import { workerData } from 'node:worker_threads'
import { X11Display } from './x11-display.ts'

// A thread that gives a new window its own title and colour before anybody sees it. Both last until the thread ends.

export interface CoveredWindow {
  /** Stands in the window's class. */
  token: string
  title: string
  /** Without one, the window shows what the browser draws. */
  color: string | undefined
}

/** A page that draws nothing may yet have something to say. */
const COLOR_LIMIT_MS = 10_000

const { token, title, color } = workerData as CoveredWindow
const display = await X11Display.connect(() => process.exit())
await display.appearance(token, (window) => {
  display.hideAddress(window, title)
  if (color) setTimeout(display.cover(window, color), COLOR_LIMIT_MS)
})
