export type UpdateStatus = 'idle' | 'checking' | 'downloading' | 'ready'

export type UpdateChannel = 'latest' | 'canary' | 'preview'

export interface UpdateDownloadProgress {
  percent: number
  bytesPerSecond: number
  /** Bytes so far and in all. */
  transferred: number
  total: number
}
