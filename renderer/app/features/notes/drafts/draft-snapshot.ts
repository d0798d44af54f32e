import type { DraftIds } from './draft-identity.ts'
import type { RemoteState } from './draft-sync.ts'
import type { SaveLoop } from './save-loop.ts'

/** What pages read of a draft. */
export interface LocalNoteDraftSnapshot extends DraftIds {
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
export function draftStatus(local: SaveLoop['localSaveState'], remote: RemoteState) {
  if (local === 'failed') return 'local-save-failed'
  if (remote === 'failed') return 'sync-needs-attention'
  if (local === 'saving') return 'saving-locally'
  if (remote === 'synced') return 'connected-to-kiroa'
  return remote === 'idle' ? 'saved-locally' : remote
}
