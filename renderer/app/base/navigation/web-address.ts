import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { detach } from '../error-reporting/detach.ts'

/** Whether a text is the address of a web page. */
export function isValidUrl(address: string | undefined): address is string {
  return address !== undefined && URL.canParse(address) && ['http:', 'https:'].includes(new URL(address).protocol)
}

export function openInBrowser(address: string): void {
  detach(window.desktopBridge.openInBrowser(address), 'open a page in the browser')
}

/** Opens a web page or a new mail. The system's other schemes, its settings for one, are not a page's to open. */
export function openOutside(address: string): void {
  if (isValidUrl(address) || /^(mailto|tel):/i.test(address)) detach(open(address), 'open a link')
}

export function openInWebApp(path: string): void {
  openOutside(WEBAPP_URL + path)
}

async function open(address: string): Promise<void> {
  const { success } = await window.desktopBridge.openExternal(address)
  if (!success && isValidUrl(address)) await window.desktopBridge.openInBrowser(address)
}
