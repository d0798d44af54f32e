/** A backend request as the main process carries it out. */
export interface ApiFetchRequest {
  url: string
  method?: string
  headers: Record<string, string>
  body?: string
  /** How long the whole reply may take, where that is more than usual. */
  timeoutMs?: number | undefined
}

export interface ApiFetchResponse {
  /** 0 when the backend could not be reached. */
  status: number
  statusText: string
  headers: Record<string, string>
  body: string
  /** True when the backend could not be reached. */
  isNetworkError?: boolean
  /** True when it certainly did not get the request. */
  isUnsent?: boolean
}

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
