export type UpdateStatus = 'idle' | 'checking' | 'downloading' | 'ready'

/** The line of builds that an app follows; "preview" is the build of one pull request. */
export type UpdateChannel = 'latest' | 'canary' | 'preview'

export interface UpdateDownloadProgress {
  percent: number
  bytesPerSecond: number
  /** Bytes so far and in all. */
  transferred: number
  total: number
}
