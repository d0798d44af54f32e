import type { Page } from './page.ts'
import type { WindowFrame } from './window-frame.ts'

/** A window on a desktop that we cannot speak to ourselves, arranged as far as the browser does that for us. */
export class BrowserFrame implements WindowFrame {
  readonly #page: Page

  constructor(page: Page) {
    this.#page = page
  }

  async show(): Promise<void> {
    await this.#page.setWindowBounds({ windowState: 'normal' })
  }

  /** The browser cannot hide a window; a minimised one is at least out of the way. */
  async hide(): Promise<void> {
    await this.#page.setWindowBounds({ windowState: 'minimized' })
  }

  async activate(): Promise<void> {
    await this.#page.bringToFront()
  }

  async isBroughtUp(): Promise<boolean> {
    return false
  }

  async isUncovered(): Promise<boolean> {
    return false
  }

  async flash(): Promise<void> {}

  async setSizeLimits(): Promise<void> {}

  async makeDialog(): Promise<void> {}
}
