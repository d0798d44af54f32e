import { openUrl } from '#native/shell/open-url.ts'
import type { Page } from '#native/shell/page.ts'
import { logger } from '../log/logger.ts'
import { hasCredentials, isBrowserUrlAllowed, isExternalUrlAllowed } from '../shell/url-allow-lists.ts'

/** A page never opens a window of its own; what it may open goes to the user's browser. */
export function routeWindowOpenToDefaultBrowser(page: Page): void {
  page.on('window-open', (url) => {
    if (hasCredentials(url) || !(isBrowserUrlAllowed(url) || isExternalUrlAllowed(url))) {
      logger.warn('Blocked window.open for disallowed URL')
      return
    }
    openUrl(url).catch((error: unknown) => logger.error('Failed to open window.open URL externally:', error))
  })
}
