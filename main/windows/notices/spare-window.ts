import type { FloatingWindow } from '#native/shell/floating-window.ts'
import { logger } from '../../core/log/logger.ts'
import { createAuxiliaryWindow, isLiveWindow, loadAuxiliaryWindow } from '../auxiliary/auxiliary-window.ts'
import { OUTER_SIZES } from './notification-placement.ts'

const log = logger.child({ service: 'NotificationWindow' })

/** Long enough for the app's start, or for what a click on the last notice has set off, to be over. */
const PREPARE_AFTER_MS = 10_000

export interface OpeningWindow {
  window: FloatingWindow
  loaded: Promise<void>
}

/** A window takes up to a second to open. So one with the empty page of a notice waits out of sight, and the next notice gets it. */
export class SpareWindow {
  #spare: OpeningWindow | undefined
  #timer: NodeJS.Timeout | undefined

  prepareSoon(): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      if (isLiveWindow(this.#spare?.window)) return
      this.#spare = open()
      this.#spare.loaded.then(
        () => log.info('A window is ready for the next notification'),
        (error: unknown) => this.#spare && log.warn('No window could be prepared for the next notification:', error)
      )
    }, PREPARE_AFTER_MS).unref()
  }

  take(): OpeningWindow {
    const spare = this.#spare
    this.#spare = undefined
    this.prepareSoon()
    return spare && isLiveWindow(spare.window) ? spare : open()
  }

  discard(): void {
    clearTimeout(this.#timer)
    this.#spare?.window.destroy()
    this.#spare = undefined
  }
}

function open(): OpeningWindow {
  const window = createAuxiliaryWindow('notification', { x: 0, y: 0, ...OUTER_SIZES['top-right'] })
  return { window, loaded: loadAuxiliaryWindow(window, 'notification') }
}
