import { detach } from '../error-reporting/detach.ts'

/** Whether a text is the address of a web page. */
export function isValidUrl(address: string | undefined): address is string {
  return address !== undefined && URL.canParse(address) && ['http:', 'https:'].includes(new URL(address).protocol)
}

export function openInBrowser(address: string): void {
  detach(window.desktopBridge.openInBrowser(address), 'open a page in the browser')
}
