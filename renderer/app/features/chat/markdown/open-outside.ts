import { WEBAPP_URL } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isValidUrl } from '../../../base/navigation/web-address.ts'

/** Opens a web page or a new mail that an answer names. The system's other schemes, its settings for one, are not an answer's to open. */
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
