export type LocalSaveState = 'saving' | 'saved' | 'failed'
export type RemoteState = 'idle' | 'provisioning' | 'syncing' | 'synced' | 'failed'

/** What the backend has made for a draft so far. An attempt is noted before its request goes out, so that nothing is made twice. */
export interface DraftIdentity {
  meetingId: string | null
  noteId: string | null
  viewId: string | null
  sessionId: string | null
  meetingCreateAttempted: boolean
  sessionCreateAttempted: boolean
}

/** What pages read of a draft. */
export interface LocalNoteDraftSnapshot extends DraftIdentity {
  draftId: string
  createdAt: number
  title: string
  /** The backend has not confirmed this title. */
  titleSyncPending: boolean
  /** The backend has the user's latest change. */
  isAcknowledged: boolean
  provisioningAttempt: number
  /** Provisioning failed in a way that must not be tried again. */
  provisioningBlocked: boolean
  provisioningError: string | null
  status: ReturnType<typeof draftStatus>
  /** Why the device does not have the latest text. It stays while the write is tried again. */
  localError: string | null
  error: string | null
  isHydrated: boolean
  hydrationFailed: boolean
}

/** The one thing most worth knowing about where a draft's text is. */
export function draftStatus(local: LocalSaveState, remote: RemoteState) {
  if (local === 'failed') return 'local-save-failed'
  if (remote === 'failed') return 'sync-needs-attention'
  if (local === 'saving') return 'saving-locally'
  if (remote === 'synced') return 'connected-to-kiroa'
  return remote === 'idle' ? 'saved-locally' : remote
}

/** An identity as a record holds it: without what is not set. */
export function identityToRecord({ meetingId, noteId, viewId, sessionId, meetingCreateAttempted, sessionCreateAttempted }: DraftIdentity) {
  return {
    ...(meetingId && { meetingId }),
    ...(noteId && { noteId }),
    ...(viewId && { viewId }),
    ...(sessionId && { sessionId }),
    ...(meetingCreateAttempted && { meetingCreateAttempted }),
    ...(sessionCreateAttempted && { sessionCreateAttempted })
  }
}

export function identityFromRecord(record: Partial<DraftIdentity>): DraftIdentity {
  return {
    meetingId: record.meetingId ?? null,
    noteId: record.noteId ?? null,
    viewId: record.viewId ?? null,
    sessionId: record.sessionId ?? null,
    meetingCreateAttempted: record.meetingCreateAttempted ?? false,
    sessionCreateAttempted: record.sessionCreateAttempted ?? false
  }
}
