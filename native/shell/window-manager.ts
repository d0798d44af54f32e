import type { X11Windows } from './x11-windows.ts'

const FIND_ATTEMPTS = 50
const FIND_PAUSE_MS = 40

/**
 * Arranges the app's windows among those of other programs. On X11 over one connection of our own; where there is no
 * X11, windows stay where the browser puts them.
 */
class WindowManager {
  #x11: Promise<X11Windows> | undefined
  readonly #found = new Map<string, Promise<number>>()

  async show(token: string): Promise<void> {
    const [x11, window] = await this.#find(token)
    x11.show(window)
  }

  async hide(token: string): Promise<void> {
    const [x11, window] = await this.#find(token)
    x11.hide(window)
  }

  async activate(token: string): Promise<void> {
    const [x11, window] = await this.#find(token)
    await x11.activate(window)
  }

  async setMinimumSize(token: string, width: number, height: number): Promise<void> {
    const [x11, window] = await this.#find(token)
    await x11.setMinimumSize(window, width, height)
  }

  close(): void {
    this.#x11?.then((x11) => x11.close()).catch(() => {})
  }

  async #find(token: string): Promise<[X11Windows, number]> {
    this.#x11 ??= import('./x11-windows.ts').then(({ X11Windows }) => X11Windows.connect(() => (this.#x11 = undefined)))
    const x11 = await this.#x11
    let window = this.#found.get(token)
    if (!window) this.#found.set(token, (window = waitForWindow(x11, token)))
    return [x11, await window]
  }
}

/** The browser speaks of a window a moment before the window manager knows it. */
async function waitForWindow(x11: X11Windows, token: string): Promise<number> {
  for (let attempt = 0; attempt < FIND_ATTEMPTS; attempt++) {
    const window = await x11.find(token)
    if (window !== undefined) return window
    await new Promise((resolve) => setTimeout(resolve, FIND_PAUSE_MS))
  }
  throw new Error('The window manager does not show the window')
}

export const windowManager = new WindowManager()
