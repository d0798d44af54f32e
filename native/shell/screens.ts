import { EventEmitter } from 'node:events'
import { app } from './app.ts'
import type { Display } from './display.ts'
import { intersection, type Cursor, type Point, type Rectangle } from './geometry.ts'
import type { X11Screens } from './x11-screens.ts'

/** The displays and the pointer, for windows that find their own place. The displays are known once `ready` or `cursor` has settled. */
class Screens extends EventEmitter<{ /** A display came, went, or changed its size or its work area. */ changed: [] }> {
  #source: Promise<X11Screens> | undefined
  #displays: readonly Display[] = []

  get displays(): readonly Display[] {
    return this.#displays
  }

  get primary(): Display {
    return this.#best(({ isPrimary }) => Number(isPrimary))
  }

  async ready(): Promise<void> {
    await this.#connect()
  }

  async cursor(): Promise<Cursor> {
    return await (await this.#connect()).cursor()
  }

  nearest({ x, y }: Point): Display {
    const outside = (at: number, start: number, length: number): number => Math.max(start - at, at - (start + length - 1), 0)
    return this.#best(({ bounds }) => -Math.hypot(outside(x, bounds.x, bounds.width), outside(y, bounds.y, bounds.height)))
  }

  /** The display that shows most of a rectangle; the nearest one when none shows any of it. */
  matching(rectangle: Rectangle): Display {
    const shown = ({ bounds }: Display): number => {
      const { width, height } = intersection(bounds, rectangle)
      return width * height
    }
    const most = this.#best(shown)
    return shown(most) > 0 ? most : this.nearest({ x: rectangle.x + rectangle.width / 2, y: rectangle.y + rectangle.height / 2 })
  }

  #best(score: (display: Display) => number): Display {
    return this.#displays.reduce((best, display) => (score(display) > score(best) ? display : best))
  }

  #connect(): Promise<X11Screens> {
    this.#source ??= this.#open().catch((error: unknown) => {
      this.#source = undefined
      throw error
    })
    return this.#source
  }

  async #open(): Promise<X11Screens> {
    if (process.platform !== 'linux') throw new Error('The displays are known on Linux only.')
    const { X11Screens } = await import('./x11-screens.ts')
    const source = await X11Screens.connect(() => (this.#source = undefined))
    source.onChange(() => void this.#read(source).catch((error: unknown) => app.emit('problem', 'The displays could not be read', error)))
    this.#displays = await source.displays()
    return source
  }

  async #read(source: X11Screens): Promise<void> {
    const displays = await source.displays()
    if (JSON.stringify(displays) === JSON.stringify(this.#displays)) return
    this.#displays = displays
    this.emit('changed')
  }
}

export const screens = new Screens()
