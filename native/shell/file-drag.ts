import type { Image } from './image.ts'
import type { Page } from './page.ts'

/** The drag of a file out of a page, which the app asks for on macOS only. It is kept, but not drawn. */
export const fileDrag = {
  last: undefined as { page: Page; path: string; icon: Image } | undefined,
  /** Set by whoever plays the program that the file is dropped on. */
  onDrop: undefined as (() => void) | undefined,

  start(page: Page, file: { path: string; icon: Image }): void {
    this.last = { page, ...file }
    this.onDrop?.()
  }
}
