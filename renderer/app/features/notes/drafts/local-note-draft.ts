import * as Y from 'yjs'
import { shallow } from 'zustand/shallow'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { failureText } from '../../../base/error-reporting/failure-text.ts'
import { desktopDraftPersistence } from './desktop-draft-persistence.ts'
import { DraftIdentity } from './draft-identity.ts'
import { DraftProvisioning } from './draft-provisioning.ts'
import { draftStatus, type LocalNoteDraftSnapshot } from './draft-snapshot.ts'
import { DraftSync } from './draft-sync.ts'
import { DraftTitle } from './draft-title.ts'
import { LocalOnlyEditorProvider } from './local-only-editor-provider.ts'
import { SaveLoop } from './save-loop.ts'

const HYDRATION_ORIGIN = 'local-draft-hydration'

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

  readonly title = new DraftTitle(
    () => this.#edited(),
    () => this.#queueSave()
  )
  readonly sync = new DraftSync(
    () => this.#emit(),
    () => this.#queueSave()
  )
  readonly identity = new DraftIdentity(this.sync, () => this.#queueSave())
  readonly provisioning = new DraftProvisioning({
    // Listeners hear of the run only when it is held, so that none of them can start a second.
    prepare: async () => {
      await this.hydrate()
      this.sync.markProvisioning()
    },
    onFailure: (error) => this.sync.markFailed(error),
    onChange: () => this.#emit()
  })
  /** How many pages show it. */
  holdCount = 0

  readonly #saves = new SaveLoop(
    () => desktopDraftPersistence.save(this.#toRecord()),
    () => this.#emit()
  )
  readonly #listeners = new Set<() => void>()
  #snapshot: LocalNoteDraftSnapshot | undefined
  #createdAt = Date.now()
  #hydrationPromise: Promise<void> | undefined
  #isHydrated = false
  #hydrationError: string | null = null
  #isReleased = false

  constructor({ orgId, ownerId, draftId }: LocalNoteDraftKey, createdLocallyThisSession = false) {
    this.orgId = orgId
    this.ownerId = ownerId
    this.draftId = draftId
    this.createdLocallyThisSession = createdLocallyThisSession
    this.doc.on('update', (_update, _origin, _doc, { local }) => (local ? this.#edited() : this.#queueSave()))
  }

  readonly getSnapshot = (): LocalNoteDraftSnapshot => (this.#snapshot ??= this.#buildSnapshot())

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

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

  /** Whether it has left the memory, as all do when their user signs out. */
  get isReleased(): boolean {
    return this.#isReleased
  }

  /** Whether nobody needs the draft, and both the device and the backend have all of it. */
  isEvictable(): boolean {
    if (this.#isReleased) return true
    const isInUse = this.provisioning.isProvisioningInFlight || this.identity.ids.sessionId !== null || this.holdCount > 0
    const isSaved = !this.#saves.isSaving && this.#saves.localSaveState === 'saved' && this.#hydrationError === null
    return !isInUse && this.sync.isAcknowledged && isSaved
  }

  release(): void {
    if (this.#isReleased) return
    this.#isReleased = true
    detach(this.flushPendingSave(), 'save a note draft')
    this.#saves.stop()
    this.#listeners.clear()
    this.editorProvider.destroy()
    this.doc.destroy()
  }

  async #hydrateFromDevice(): Promise<void> {
    try {
      const record = await desktopDraftPersistence.load(this)
      if (!record) return this.initializeNew()
      this.title.restore(record)
      this.identity.restore(record)
      this.sync.restore(record.syncedAt ?? null)
      this.#createdAt = record.createdAt
      if (record.yjsStateBase64) Y.applyUpdate(this.doc, Uint8Array.fromBase64(record.yjsStateBase64), HYDRATION_ORIGIN)
    } catch (error) {
      this.#hydrationError = failureText(error, 'Could not restore the note saved on this device.')
    }
    this.#isHydrated = true
    this.#emit()
  }

  #toRecord(): LocalNoteDraftRecord {
    return {
      version: 1,
      orgId: this.orgId,
      ownerId: this.ownerId,
      draftId: this.draftId,
      ...this.title.toRecord(),
      createdAt: this.#createdAt,
      updatedAt: Date.now(),
      yjsStateBase64: Y.encodeStateAsUpdate(this.doc).toBase64(),
      ...this.identity.toRecord(),
      // The store prunes only records with this time, so it stands there only while the backend has everything.
      ...(this.sync.isAcknowledged && { syncedAt: this.sync.syncedAt! })
    }
  }

  #edited(): void {
    this.sync.localContentVersion++
    this.#queueSave()
  }

  /** A record that has not been read is never replaced. */
  #queueSave(): void {
    if (this.#isHydrated && this.#hydrationError === null) this.#saves.queue()
    else this.#emit()
  }

  #buildSnapshot(): LocalNoteDraftSnapshot {
    const hydrationFailed = this.#hydrationError !== null
    const localState = hydrationFailed ? 'failed' : this.#isHydrated ? this.#saves.localSaveState : 'saving'
    const localError = this.#hydrationError ?? this.#saves.error
    return {
      draftId: this.draftId,
      createdAt: this.#createdAt,
      title: this.title.text,
      titleSyncPending: this.title.isUnsynced,
      ...this.identity.ids,
      isAcknowledged: this.sync.isAcknowledged,
      provisioningAttempt: this.provisioning.attempt,
      provisioningBlocked: this.provisioning.isBlocked,
      provisioningError: this.sync.error,
      status: draftStatus(localState, this.sync.state),
      localError,
      error: localError ?? this.sync.error,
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
