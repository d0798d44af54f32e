/** A backend request as the main process carries it out. */
export interface ApiFetchRequest {
  url: string
  method?: string
  headers: Record<string, string>
  body?: string
}

export interface ApiFetchResponse {
  /** 0 when the backend could not be reached. */
  status: number
  statusText: string
  headers: Record<string, string>
  body: string
  /** True when the backend could not be reached. */
  isNetworkError?: boolean
}

/** What the client needs of the bridge between its page and the main process. */
interface DesktopHost {
  /** Origin of the web app, behind which the backend lies. */
  readonly webappUrl: string
  apiFetch(request: ApiFetchRequest): Promise<ApiFetchResponse>
}

const host = globalThis as { desktopBridge?: DesktopHost }

/** Where the backend answers the desktop app. The bridge is there before any script of the page, though not in every test. */
export const API_BASE_URL = `${host.desktopBridge?.webappUrl ?? ''}/api/desktop-bff`

/** Sends a request through the main process, which knows the user's credentials. */
export async function apiFetch(request: ApiFetchRequest): Promise<ApiFetchResponse> {
  if (!host.desktopBridge) throw new Error('This page has no way to the main process')
  return host.desktopBridge.apiFetch(request)
}
