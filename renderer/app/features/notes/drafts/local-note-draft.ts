import * as Y from 'yjs'
import { shallow } from 'zustand/shallow'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { failureText } from '../../../base/error-reporting/failure-text.ts'
import { desktopDraftPersistence, type DraftPersistence } from './desktop-draft-persistence.ts'
import { DraftProvisioning } from './draft-provisioning.ts'
import {
  draftStatus,
  identityFromRecord,
  identityToRecord,
  type DraftIdentity,
  type LocalNoteDraftSnapshot,
  type RemoteState
} from './draft-snapshot.ts'
import { DraftTitle, type SendTitle, type ServerTitle } from './draft-title.ts'
import { LocalOnlyEditorProvider } from './local-only-editor-provider.ts'
import { SaveLoop } from './save-loop.ts'

const HYDRATION_ORIGIN = 'local-draft-hydration'

interface DraftOptions {
  persistence?: DraftPersistence
  createdAt?: number
  createdLocallyThisSession?: boolean
}

/**
 * A note that begins on the device, before the backend has a meeting for it. Every change is written to the device, together with
 * how far the backend has come, so that a restart goes on where it stopped.
 */
export class LocalNoteDraft implements LocalNoteDraftKey {
  readonly orgId: string
  readonly ownerId: string
  readonly draftId: string
  /** False for a draft that was restored from the device. */
  readonly createdLocallyThisSession: boolean
  readonly doc = new Y.Doc()
  readonly editorProvider = new LocalOnlyEditorProvider(this.doc)

  readonly #persistence: DraftPersistence
  readonly #title = new DraftTitle(() => this.#queueSave())
  readonly #provisioning = new DraftProvisioning()
  readonly #saves = new SaveLoop(
    () => this.#persistCurrentState(),
    () => this.#emit()
  )
  readonly #listeners = new Set<() => void>()
  readonly #localUpdateListeners = new Set<(update: Uint8Array) => void>()
  readonly #durableStateListeners = new Set<(state: Uint8Array) => void>()
  #durableStateBase64 = ''
  #snapshot: LocalNoteDraftSnapshot | undefined
  #createdAt: number
  #identity = identityFromRecord({})
  #remoteState: RemoteState = 'idle'
  #remoteError: string | null = null
  #hydrationPromise: Promise<void> | undefined
  #isHydrated = false
  #hydrationError: string | null = null
  #localVersion = 0
  #acknowledgedVersion = 0
  #syncedAt: number | null = null
  #holdCount = 0
  #isReleased = false

  constructor({ orgId, ownerId, draftId }: LocalNoteDraftKey, options: DraftOptions = {}) {
    this.orgId = orgId
    this.ownerId = ownerId
    this.draftId = draftId
    this.createdLocallyThisSession = options.createdLocallyThisSession ?? false
    this.#persistence = options.persistence ?? desktopDraftPersistence
    this.#createdAt = options.createdAt ?? Date.now()
    this.doc.on('update', (update, _origin, _doc, { local }) => {
      if (local) this.#localVersion++
      this.#queueSave()
      if (local) for (const listener of this.#localUpdateListeners) listener(update)
    })
  }

  readonly getSnapshot = (): LocalNoteDraftSnapshot => (this.#snapshot ??= this.#buildSnapshot())

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  // The device

  /** For a draft that has no record to restore. */
  initializeNew(): void {
    this.#hydrationPromise = Promise.resolve()
    this.#isHydrated = true
    this.#queueSave()
  }

  /** Restores the draft from the device, once. A failure shows in the snapshot. */
  hydrate(): Promise<void> {
    return (this.#hydrationPromise ??= this.#hydrateFromDevice())
  }

  retryHydration(): Promise<void> {
    if (this.#hydrationError !== null) {
      this.#hydrationPromise = undefined
      this.#hydrationError = null
      this.#isHydrated = false
      this.#emit()
    }
    return this.hydrate()
  }

  whenLocalSaveSettled(): Promise<void> {
    return this.#saves.whenSettled()
  }

  /** Fails unless every change made before the call is on the device. */
  whenLocallyDurable(): Promise<void> {
    return this.#saves.whenDurable()
  }

  retryLocalSave(): void {
    this.#queueSave()
  }

  /** Writes at once what the device does not have yet; false when that fails. */
  flushPendingSave(): Promise<boolean> {
    return this.#saves.flush()
  }

  /** The document as the device is known to have it. */
  getDurableStateUpdate(): Uint8Array {
    return Uint8Array.fromBase64(this.#durableStateBase64)
  }

  subscribeDurableState(listener: (state: Uint8Array) => void): () => void {
    this.#durableStateListeners.add(listener)
    return () => void this.#durableStateListeners.delete(listener)
  }

  // The text

  /** How many changes the user has made since the draft was loaded. */
  get localContentVersion(): number {
    return this.#localVersion
  }

  /** Whether the backend has the user's latest change. */
  get isAcknowledged(): boolean {
    return this.#syncedAt !== null && this.#acknowledgedVersion >= this.#localVersion
  }

  /** Hears of what the user types, not of what comes from the device or the room. */
  subscribeLocalUpdates(listener: (update: Uint8Array) => void): () => void {
    this.#localUpdateListeners.add(listener)
    return () => void this.#localUpdateListeners.delete(listener)
  }

  applyRemoteUpdate(update: Uint8Array, origin: unknown = 'local-draft-remote-relay'): void {
    Y.applyUpdate(this.doc, update, origin)
  }

  // The title

  setTitle(title: string): void {
    this.#title.text = title
    this.#localVersion++
    this.#queueSave()
  }

  hasUnsyncedTitle(): boolean {
    return this.#title.isUnsynced
  }

  markTitleSynced(title: string, serverUpdatedAt: number | null): void {
    this.#title.markSynced(title, serverUpdatedAt)
  }

  /** Sends the title unless the backend has it already. */
  pushTitle(send: SendTitle): Promise<void> {
    return this.#title.push(send)
  }

  /** Decides between the draft's title and the one just read from the backend. On "push-local" the caller pushes. */
  reconcileServerTitle(server: ServerTitle): 'push-local' | 'unchanged' | 'adopted' {
    return this.#title.reconcile(server)
  }

  // What the backend has made for the draft

  /** False when the draft belongs to another meeting. */
  setMeetingId(meetingId: string): boolean {
    if ((this.#identity.meetingId ?? meetingId) !== meetingId) return this.#refuse('Conflicting meeting identity')
    this.#identify({ meetingId })
    return true
  }

  /** False when the draft belongs to another note or view. */
  setNoteIdentity(noteId: string, viewId: string): boolean {
    const known = this.#identity
    if ((known.noteId ?? noteId) !== noteId || (known.viewId ?? viewId) !== viewId) return this.#refuse('Conflicting note identity')
    this.#remoteState = 'syncing'
    this.#identify({ noteId, viewId })
    return true
  }

  setSessionId(sessionId: string): void {
    this.#identify({ sessionId })
  }

  clearSessionAfterConfirmedEnd(sessionId: string): void {
    if (this.#identity.sessionId === sessionId) this.#identify({ sessionId: null, sessionCreateAttempted: false })
  }

  markMeetingCreateAttempted(): void {
    this.#identify({ meetingCreateAttempted: true })
  }

  /** The backend has made no meeting for sure, so asking again cannot make a second. */
  markMeetingCreateRefused(): void {
    this.#identify({ meetingCreateAttempted: false })
  }

  markSessionCreateAttempted(): void {
    this.#identify({ sessionCreateAttempted: true })
  }

  /** Runs `task` once the draft is restored, or joins the run that is under way, has succeeded or has failed for good. */
  beginProvisioning(task: () => Promise<void>): Promise<void> {
    return this.#provisioning.begin(
      async () => {
        // Listeners hear of the run only when it is held, so that none of them can start a second.
        await this.hydrate()
        this.markProvisioning()
        await task()
      },
      (error) => this.markRemoteFailure(error)
    )
  }

  /** Called by the task before it fails in a way that may be tried again. */
  markProvisioningRetryable(): void {
    this.#provisioning.markRetryable()
    this.#emit()
  }

  /** After a retryable failure, raises `provisioningAttempt`, on which the page provisions again. */
  requestProvisioningRetry(): void {
    this.#provisioning.requestRetry()
    this.#emit()
  }

  // How far the backend is

  markProvisioning(): void {
    this.#setRemote('provisioning')
  }

  markSyncing(): void {
    this.#setRemote('syncing')
  }

  markSynced(): void {
    this.markSyncedThrough(this.#localVersion)
  }

  /** The room has every change up to this `localContentVersion`. */
  markSyncedThrough(version: number): void {
    if (version >= this.#acknowledgedVersion) {
      this.#acknowledgedVersion = version
      this.#syncedAt = Date.now()
    }
    this.#queueSave()
    this.#setRemote('synced')
  }

  markDisconnected(): void {
    if (this.#remoteState === 'synced') this.#setRemote('syncing')
  }

  markRemoteFailure(error: unknown): void {
    this.#setRemote('failed', failureText(error, 'Could not sync this note to Kiroa.'))
  }

  // Its time in memory

  acquireHold(): void {
    this.#holdCount++
  }

  releaseHold(): void {
    this.#holdCount = Math.max(0, this.#holdCount - 1)
  }

  /** Whether nobody needs the draft, and both the device and the backend have all of it. */
  isEvictable(): boolean {
    if (this.#isReleased) return true
    const isInUse = this.#provisioning.isProvisioningInFlight || this.#identity.sessionId !== null || this.#holdCount > 0
    return (
      !isInUse && this.isAcknowledged && !this.#saves.isSaving && this.#saves.localSaveState === 'saved' && this.#hydrationError === null
    )
  }

  release(): void {
    if (this.#isReleased) return
    this.#isReleased = true
    detach(this.flushPendingSave(), 'save a note draft')
    this.#saves.stop()
    this.#listeners.clear()
    this.#localUpdateListeners.clear()
    this.#durableStateListeners.clear()
    this.editorProvider.destroy()
    this.doc.destroy()
  }

  async #hydrateFromDevice(): Promise<void> {
    try {
      const record = await this.#persistence.load(this)
      if (!record) return this.initializeNew()
      this.#title.restore(record)
      this.#createdAt = record.createdAt
      this.#identity = identityFromRecord(record)
      this.#syncedAt = record.syncedAt ?? null
      this.#localVersion = this.#acknowledgedVersion = 0
      if (record.yjsStateBase64) Y.applyUpdate(this.doc, Uint8Array.fromBase64(record.yjsStateBase64), HYDRATION_ORIGIN)
      this.#durableStateBase64 = record.yjsStateBase64
    } catch (error) {
      this.#hydrationError = failureText(error, 'Could not restore the note saved on this device.')
    }
    this.#isHydrated = true
    this.#emit()
  }

  async #persistCurrentState(): Promise<void> {
    const record = this.#toRecord()
    await this.#persistence.save(record)
    this.#durableStateBase64 = record.yjsStateBase64
    for (const listener of this.#durableStateListeners) listener(this.getDurableStateUpdate())
  }

  #toRecord(): LocalNoteDraftRecord {
    return {
      version: 1,
      orgId: this.orgId,
      ownerId: this.ownerId,
      draftId: this.draftId,
      ...this.#title.toRecord(),
      createdAt: this.#createdAt,
      updatedAt: Date.now(),
      yjsStateBase64: Y.encodeStateAsUpdate(this.doc).toBase64(),
      ...identityToRecord(this.#identity),
      // The store prunes only records with this time, so it stands there only while the backend has everything.
      ...(this.isAcknowledged && { syncedAt: this.#syncedAt! })
    }
  }

  /** A record that has not been read is never replaced. */
  #queueSave(): void {
    if (this.#isHydrated && this.#hydrationError === null) this.#saves.queue()
    else this.#emit()
  }

  #identify(change: Partial<DraftIdentity>): void {
    this.#identity = { ...this.#identity, ...change }
    this.#queueSave()
  }

  #refuse(reason: string): false {
    this.#setRemote('failed', reason)
    return false
  }

  #setRemote(state: RemoteState, error: string | null = null): void {
    this.#remoteState = state
    this.#remoteError = error
    this.#emit()
  }

  #buildSnapshot(): LocalNoteDraftSnapshot {
    const hydrationFailed = this.#hydrationError !== null
    const localState = hydrationFailed ? 'failed' : this.#isHydrated ? this.#saves.localSaveState : 'saving'
    const localError = this.#hydrationError ?? this.#saves.error
    return {
      draftId: this.draftId,
      createdAt: this.#createdAt,
      title: this.#title.text,
      titleSyncPending: this.#title.isUnsynced,
      ...this.#identity,
      isAcknowledged: this.isAcknowledged,
      provisioningAttempt: this.#provisioning.attempt,
      provisioningBlocked: this.#provisioning.isBlocked,
      provisioningError: this.#remoteError,
      status: draftStatus(localState, this.#remoteState),
      localError,
      error: localError ?? this.#remoteError,
      isHydrated: this.#isHydrated,
      hydrationFailed
    }
  }

  #emit(): void {
    const snapshot = this.#buildSnapshot()
    if (shallow(snapshot, this.#snapshot)) return
    this.#snapshot = snapshot
    for (const listener of this.#listeners) listener()
  }
}
