/** What tells one draft from all others. */
export interface LocalNoteDraftKey {
  orgId: string
  ownerId: string
  draftId: string
}

/** A note kept on this device until the backend has its meeting and its text. Times are milliseconds since the epoch. */
export interface LocalNoteDraftRecord extends LocalNoteDraftKey {
  version: 1
  title: string
  /** The title that the backend accepted last, and when it did by its own clock. */
  syncedTitle?: string
  syncedTitleServerUpdatedAt?: number
  createdAt: number
  updatedAt: number
  /** The whole document as one Yjs update. */
  yjsStateBase64: string
  meetingId?: string
  noteId?: string
  viewId?: string
  sessionId?: string
  sessionCreateAttempted?: boolean
  /** When the backend acknowledged the text; absent while it has not. */
  syncedAt?: number
}
