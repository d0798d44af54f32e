/*
 * Keeps the last page outside the settings in session storage, so it survives a reload but not the
 * end of the session.
 */
import { readStoredText, storeText } from '../../base/storage/page-storage.ts'

const LAST_NON_SETTINGS_URL_KEY = 'kiroa-desktop:last-non-settings-url'

export function isSettingsPath(path: string): boolean {
  // The trailing slash keeps a path such as /settings-old from counting.
  return path === '/settings' || path.startsWith('/settings/')
}

/** Notes the page to which the settings lead back. */
export function rememberNonSettingsPath(path: string): void {
  storeText(sessionStorage, LAST_NON_SETTINGS_URL_KEY, path)
}

export function readLastNonSettingsPath(): string | undefined {
  const path = readStoredText(sessionStorage, LAST_NON_SETTINGS_URL_KEY)
  return path && !path.startsWith('/settings') ? path : undefined
}
