import { app } from '#native/shell/app.ts'

const PRIVACY_PANE_RELAUNCH_WINDOW_MS = 15 * 60_000

let armedAt: number | undefined

/**
 * macOS asks the user to quit the app after some changes in its privacy settings. Whoever quits soon after the app has
 * opened them, without coming back to it first, therefore gets it back.
 */
export function armPrivacyPaneRelaunch(isPackaged = app.isPackaged): void {
  if (isPackaged) armedAt = Date.now()
}

export function disarmPrivacyPaneRelaunch(): void {
  armedAt = undefined
}

/** Asked as the app quits: whether it is to start again. */
export function consumePrivacyPaneRelaunch(now = Date.now()): boolean {
  const isDue = armedAt !== undefined && now - armedAt <= PRIVACY_PANE_RELAUNCH_WINDOW_MS
  armedAt = undefined
  return isDue
}
