import { intersection, type Rectangle } from '#native/shell/geometry.ts'
import { screens } from '#native/shell/screens.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'

/** Where the main window stands, if it is in sight. */
export async function mainWindowInSight(): Promise<Rectangle | undefined> {
  const window = getMainWindow()
  // A window whose page cannot answer has no buttons to press.
  return window?.isOutOfSight ? undefined : await window?.getBounds().catch(() => undefined)
}

/**
 * Whether the user sees what the main window says: they work in it, or it lies open where they are, beside the call. In doubt they
 * don't: better told twice than missed.
 */
export async function isMainPageSeen(): Promise<boolean> {
  if (getMainWindow()?.isFocused) return true
  const [cursor, window] = await Promise.all([screens.cursor(), mainWindowInSight()])
  if (!window) return false
  const { width, height } = intersection(window, screens.nearest(cursor).bounds)
  if (width < window.width || height < window.height) return false
  return (await getMainWindow()?.isUncovered()) === true
}
