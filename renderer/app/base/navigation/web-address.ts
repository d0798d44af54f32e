import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { detach } from '../error-reporting/detach.ts'

/** Whether a text is the address of a web page. */
export function isValidUrl(address: string | undefined): address is string {
  return address !== undefined && URL.canParse(address) && ['http:', 'https:'].includes(new URL(address).protocol)
}

export function openInBrowser(address: string): void {
  detach(window.desktopBridge.openInBrowser(address), 'open a page in the browser')
}

export function openInWebApp(path: string): void {
  detach(window.desktopBridge.openExternal(WEBAPP_URL + path), 'open the web app')
}
