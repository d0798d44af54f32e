import { failureText } from '../../../base/error-reporting/failure-text.ts'
import type { LocalEdits } from '../room/room-connection.ts'

export type RemoteState = 'idle' | 'provisioning' | 'syncing' | 'synced' | 'failed'

/** How far the backend is with a draft: it numbers the user's changes, and knows which of them the backend has. */
export class DraftSync implements LocalEdits {
  state: RemoteState = 'idle'
  error: string | null = null
  /** How many changes the user has made since the draft was loaded. */
  localContentVersion = 0
  /** When the backend last said that it has them. */
  syncedAt: number | null = null
  #acknowledgedVersion = 0
  readonly #onChange: () => void
  readonly #onReceipt: () => void

  constructor(onChange: () => void, onReceipt: () => void) {
    this.#onChange = onChange
    this.#onReceipt = onReceipt
  }

  /** Whether the backend has the user's latest change. */
  get isAcknowledged(): boolean {
    return this.syncedAt !== null && this.#acknowledgedVersion >= this.localContentVersion
  }

  restore(syncedAt: number | null): void {
    this.syncedAt = syncedAt
    this.localContentVersion = this.#acknowledgedVersion = 0
  }

  markProvisioning(): void {
    this.#set('provisioning')
  }

  markSyncing(): void {
    this.#set('syncing')
  }

  /** The room has every change up to this `localContentVersion`. */
  markSyncedThrough(version: number): void {
    if (version >= this.#acknowledgedVersion) {
      this.#acknowledgedVersion = version
      this.syncedAt = Date.now()
    }
    this.#onReceipt()
    this.#set('synced')
  }

  markDisconnected(): void {
    if (this.state === 'synced') this.#set('syncing')
  }

  markFailed(error: unknown): void {
    this.#set('failed', failureText(error, 'Could not sync this note to Kiroa.'))
  }

  #set(state: RemoteState, error: string | null = null): void {
    this.state = state
    this.error = error
    this.#onChange()
  }
}
