import * as Y from 'yjs'
import { shallow } from 'zustand/shallow'
import { detach } from '../../../base/error-reporting/detach.ts'
import { failureText } from '../../../base/error-reporting/failure-text.ts'
import type { NotesRoomProvider } from '../room/notes-room-provider.ts'
import { RoomConnection } from '../room/room-connection.ts'
import { UNOPENED_ROOM, type RoomState } from '../room/room-state.ts'
import type { NoteViewKey } from './note-view-key.ts'
import { UnsentEdits } from './unsent-edits.ts'

export interface DocumentSnapshot extends RoomState {
  yjsDoc: Y.Doc | null
  provider: NotesRoomProvider | null
  /** The document has had the room's text, so it can be edited whatever the connection does. */
  hasSyncedOnce: boolean
  /** Where the edits are that the room has not confirmed. */
  unsentEdits: 'none' | 'on-device' | 'in-memory'
}

export const EMPTY_SNAPSHOT: DocumentSnapshot = {
  ...UNOPENED_ROOM,
  yjsDoc: null,
  provider: null,
  hasSyncedOnce: false,
  unsentEdits: 'none'
}

/** The document and the room connection of one note view, shared by all who show it and kept for a while after the last has gone. */
export class CollaborativeDocumentSession {
  readonly view: NoteViewKey
  readonly #doc = new Y.Doc()
  readonly #edits: UnsentEdits
  readonly #listeners = new Set<() => void>()
  #snapshot = EMPTY_SNAPSHOT
  #restoring: Promise<Uint8Array | undefined> | undefined
  #connection: RoomConnection | undefined
  #evictionTimer?: ReturnType<typeof setTimeout>
  #refCount = 0
  #isReleased = false

  constructor(view: NoteViewKey) {
    this.view = view
    this.#edits = new UnsentEdits(view, () => this.#set({}))
    this.#doc.on('update', (update, _origin, _doc, { local }) => {
      if (!local) return
      this.#edits.add(update)
      this.#connection?.confirmEdits()
    })
  }

  readonly getSnapshot = (): DocumentSnapshot => this.#snapshot

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  acquire(): void {
    this.#refCount++
    this.cancelScheduledEviction()
  }

  release(): void {
    this.#refCount = Math.max(0, this.#refCount - 1)
  }

  hasProvider(): boolean {
    return this.#connection !== undefined
  }

  /** Opens the room unless it is open. From then on the connection gets its cookies by itself. */
  connect(sessionCookie: string): void {
    detach(this.#open(sessionCookie), 'open a note')
  }

  saveUnsentEdits(): void {
    this.#edits.flush()
  }

  retryProviderConnect(): void {
    this.#connection?.retry()
  }

  /** Ends the session after the delay, unless somebody holds it then. Edits that can still reach the room keep it until they have. */
  scheduleEviction(delayMs: number, onEvicted: () => void): void {
    this.cancelScheduledEviction()
    this.#evictionTimer = setTimeout(() => {
      if (this.#refCount > 0) return
      if (this.#connection?.hasEditsToSend) return this.scheduleEviction(delayMs, onEvicted)
      this.destroy()
      onEvicted()
    }, delayMs)
  }

  cancelScheduledEviction(): void {
    clearTimeout(this.#evictionTimer)
  }

  destroy(): void {
    if (this.#isReleased) return
    this.#isReleased = true
    this.cancelScheduledEviction()
    this.#edits.close()
    this.#connection?.destroy()
    this.#doc.destroy()
    this.#set({ yjsDoc: null, provider: null })
    this.#listeners.clear()
  }

  async #open(sessionCookie: string): Promise<void> {
    const restored = await (this.#restoring ??= this.#edits.restore())
    if (this.#isReleased || this.#connection) return
    // What builds on the room's text shows only with that, but it goes out with the first sync. By that the room knows edits that were made
    // without a connection, and looks whether their lines are gone since.
    if (restored) Y.applyUpdate(this.#doc, restored)
    const onChange = (state: RoomState) => this.#set({ ...state, ...(state.syncStatus === 'synced' && { hasSyncedOnce: true }) })
    try {
      this.#connection = new RoomConnection({ ...this.view, doc: this.#doc, sessionCookie, edits: this.#edits, onChange })
      this.#set({ ...UNOPENED_ROOM, yjsDoc: this.#doc, provider: this.#connection.provider })
    } catch (cause) {
      const error = failureText(cause, 'Unknown error')
      console.error('Failed to open a notes room', { noteId: this.view.noteId, viewId: this.view.viewId, error })
      this.#set({ connectionStatus: 'disconnected', syncStatus: 'failed', error })
    }
  }

  #set(change: Partial<DocumentSnapshot>): void {
    const unsentEdits = this.#edits.isAcknowledged ? 'none' : this.#edits.isAtRisk ? 'in-memory' : 'on-device'
    const snapshot: DocumentSnapshot = { ...this.#snapshot, ...change, unsentEdits }
    if (shallow(snapshot, this.#snapshot)) return
    this.#snapshot = snapshot
    for (const listener of this.#listeners) listener()
  }
}
