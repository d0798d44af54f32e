import * as Y from 'yjs'
import type { LocalNoteDraftKey } from '#shared/notes/local-note-draft-record.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { desktopDraftPersistence } from '../drafts/desktop-draft-persistence.ts'
import { SaveLoop } from '../drafts/save-loop.ts'
import { tellOfDamagedEdits } from '../drafts/tell-of-damaged-edits.ts'
import type { LocalEdits } from '../room/room-connection.ts'
import type { NoteViewKey } from './note-view-key.ts'

/**
 * The edits to a shared note that its room has not confirmed. They lie on the device, among the drafts, for just that long: what was
 * typed offline is there again when the note is next opened, whatever happened to the app in between.
 */
export class UnsentEdits implements LocalEdits {
  readonly #view: NoteViewKey
  readonly #key: LocalNoteDraftKey
  readonly #saves: SaveLoop
  readonly #closing = new AbortController()
  /** Each with the version of the last edit in it. */
  #updates: { update: Uint8Array; version: number }[] = []
  #version = 0
  #isRestored = false

  constructor(view: NoteViewKey, onChange: () => void) {
    this.#view = view
    this.#key = { orgId: view.orgId, ownerId: view.ownerId, draftId: `unsent-edits-${view.viewId}` }
    this.#saves = new SaveLoop(() => this.#write(), onChange)
    addEventListener('beforeunload', () => this.flush(), { signal: this.#closing.signal })
  }

  get localContentVersion(): number {
    return this.#version
  }

  get isAcknowledged(): boolean {
    return this.#updates.length === 0
  }

  /** Whether there are edits that are nowhere but in memory. */
  get isAtRisk(): boolean {
    return !this.isAcknowledged && this.#saves.error !== null
  }

  /** The edits that an earlier visit left on the device. A record that cannot be read stays as it is. */
  async restore(): Promise<Uint8Array | undefined> {
    try {
      const record = await desktopDraftPersistence.load(this.#key)
      const update = record ? Uint8Array.fromBase64(record.yjsStateBase64) : undefined
      if (update) {
        Y.decodeUpdate(update)
        this.#updates.push({ update, version: ++this.#version })
      }
      this.#isRestored = true
      return update
    } catch (error) {
      console.error('Failed to restore the unsent edits of a note:', error)
      tellOfDamagedEdits(this.#key.draftId)
      return undefined
    }
  }

  add(update: Uint8Array): void {
    this.#updates.push({ update, version: ++this.#version })
    this.#saves.queue()
  }

  markSyncedThrough(version: number): void {
    if (this.isAcknowledged) return
    this.#updates = this.#updates.filter((edit) => edit.version > version)
    this.#saves.queue()
  }

  /** Sends them to the main process at once. */
  flush(): void {
    detach(this.#saves.flush(), 'save the unsent edits of a note')
  }

  close(): void {
    this.flush()
    this.#saves.stop()
    this.#closing.abort()
  }

  async #write(): Promise<void> {
    if (this.isAcknowledged) {
      if (this.#isRestored) await window.desktopBridge.noteDraft.delete(this.#key)
      return
    }
    if (!this.#isRestored) throw new Error('Could not restore the note saved on this device.')
    // An outage brings thousands of edits, which must not all be merged anew at every key.
    const merged = Y.mergeUpdates(this.#updates.map(({ update }) => update))
    this.#updates = [{ update: merged, version: this.#version }]
    const { noteId, viewId } = this.#view
    const now = Date.now()
    await desktopDraftPersistence.save({
      version: 1,
      ...this.#key,
      title: '',
      createdAt: now,
      updatedAt: now,
      yjsStateBase64: merged.toBase64(),
      noteId,
      viewId
    })
  }
}
