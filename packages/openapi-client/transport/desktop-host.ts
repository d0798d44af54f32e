import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'

const host = globalThis as { desktopBridge?: { apiFetch(request: ApiFetchRequest): Promise<ApiFetchResponse> } }

/** Origin of the web app, behind which the backend lies; without a trailing slash. */
export const WEBAPP_URL = getWebappUrl()

/** Where the backend answers the desktop app. */
export const API_BASE_URL = `${WEBAPP_URL}/api/desktop-bff`

/** The main process writes the build's settings into every page. Tests do without. */
function getWebappUrl(): string {
  const settings = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="kiroa-settings"]')
  return settings ? (JSON.parse(settings.content) as { webappUrl: string }).webappUrl : ''
}

/** Sends a request through the main process, which knows the user's credentials. */
export async function apiFetch(request: ApiFetchRequest): Promise<ApiFetchResponse> {
  if (!host.desktopBridge) throw new Error('This page has no way to the main process')
  return host.desktopBridge.apiFetch(request)
}
