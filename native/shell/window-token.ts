import { randomUUID } from 'node:crypto'

/** Stands in the class of the app's dialogs and floating windows from their first moment on. */
export const HELPER_MARK = 'helper-window-'

/** A word that stands nowhere else, by which a new window is recognised. */
export function windowToken(isHelper: boolean): string {
  return `${isHelper ? HELPER_MARK : 'window-'}${randomUUID()}`
}
