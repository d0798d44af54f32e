/** A backend request that the main process sends for a page, with the session added to it. */
export interface ApiFetchRequest {
  /** Absolute, on the web app's own host. */
  url: string
  method?: string
  headers: Record<string, string>
  body?: string
  /** A longer reply is not read to its end, and is answered with the status 413. */
  maxBytes?: number
  /** How long the whole reply may take, where that is more than usual. */
  timeoutMs?: number
}

/** The backend's reply, or the refusal or failure in the form of one. */
export interface ApiFetchResponse {
  ok: boolean
  /** 0 when the backend could not be reached. */
  status: number
  statusText: string
  /** Names in lower case. */
  headers: Record<string, string>
  body: string
  /** Present only when the request could not be carried out: whether the network was the reason. */
  isNetworkError?: boolean
  /** The backend cannot have got the request. */
  isUnsent?: boolean
}
