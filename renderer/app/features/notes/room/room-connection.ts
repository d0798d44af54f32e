import type * as Y from 'yjs'
import { translate } from '#packages/i18n/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { renewRealtimeSessionCookie } from '../../../base/realtime/realtime-session.ts'
import { GrowingDelay } from '../../../base/time/growing-delay.ts'
import { wait } from '../../../base/time/wait.ts'
import { createNotesPartyKitProvider, type NotesRoomProvider } from './notes-room-provider.ts'
import { openConnections } from './open-connections.ts'
import { UNOPENED_ROOM, type RoomState } from './room-state.ts'

const HAND_OVER_LIMIT_MS = 4000
const HAND_OVER_CHECK_MS = 50
/** A server may refuse a cookie before the socket is open, which looks like any other failure to connect. */
const OPENINGS_PER_COOKIE = 3

/** The user's edits to a document, numbered, and how many of them the room has. */
export interface LocalEdits {
  readonly localContentVersion: number
  readonly isAcknowledged: boolean
  markSyncedThrough(version: number): void
}

interface RoomConnectionOptions {
  noteId: string
  viewId: string
  doc: Y.Doc
  sessionCookie: string
  edits: LocalEdits
  onChange: (state: RoomState) => void
}

/**
 * A document's standing connection to its room. It renews a cookie that the room refuses, with the document and the provider staying
 * the same, so that neither a word nor the cursor is lost. And it finds out which edits have really arrived.
 */
export class RoomConnection {
  readonly provider: NotesRoomProvider
  #state = UNOPENED_ROOM
  readonly #edits: LocalEdits
  readonly #onChange: (state: RoomState) => void
  readonly #renewalDelay = new GrowingDelay()
  #renewalTimer?: ReturnType<typeof setTimeout>
  #wasRefusedSinceSync = false
  #accessDeniedRetried = false
  #wereEditsRefused = false
  #isConfirming = false
  #failedOpenings = 0

  /** Throws when the room cannot be opened. */
  constructor({ noteId, viewId, doc, sessionCookie, edits, onChange }: RoomConnectionOptions) {
    this.#edits = edits
    this.#onChange = onChange
    this.provider = createNotesPartyKitProvider({
      noteId,
      viewId,
      yjsDoc: doc,
      sessionCookie,
      // A room that refuses does so on an open socket, so only a sync ends the trouble.
      onOpen: () => {
        this.#failedOpenings = 0
        this.#set({ connectionStatus: 'connected', syncStatus: 'syncing' })
      },
      onClose: () => this.#set({ connectionStatus: 'disconnected', syncStatus: 'not-started' }),
      onSync: () => {
        this.#renewalDelay.reset()
        this.#wasRefusedSinceSync = false
        this.#set({ syncStatus: 'synced', error: null, isRetryable: true })
        detach(this.#confirm(), 'ask a notes room for a receipt')
      },
      onError: () => {
        if (!this.#state.error) console.warn('The connection to a notes room failed', { noteId, viewId })
        this.#fail()
        // The provider goes on trying with the old cookie meanwhile.
        if (++this.#failedOpenings === OPENINGS_PER_COOKIE) this.#renewIn(this.#renewalDelay.next())
      },
      onAuthError: () => this.#refused(),
      onAccessDenied: () => this.#denied()
    })
    openConnections.add(this)
  }

  /** Whether there are edits that the room does not have, and may still take. */
  get hasEditsToSend(): boolean {
    return !this.#edits.isAcknowledged && this.#state.isRetryable
  }

  /** Asks for a receipt for the edits made so far. Until the room is synced they wait in the document. */
  confirmEdits(): void {
    if (!this.#edits.isAcknowledged) detach(this.#confirm(), 'ask a notes room for a receipt')
  }

  /** Tries at once, with a new cookie. A connection that works is left alone, unless its room refuses the edits. */
  retry(): void {
    const { connectionStatus, isRetryable } = this.#state
    if (connectionStatus === 'connected' && isRetryable) return
    if (connectionStatus === 'connected') this.provider.disconnect()
    this.#set({ connectionStatus: 'connecting', error: null, isRetryable: true })
    this.#renewIn(0)
  }

  /** Whether the room has all edits, or takes them within a few seconds. */
  async handOver(): Promise<boolean> {
    const end = Date.now() + HAND_OVER_LIMIT_MS
    const isWorthWaiting = () => this.hasEditsToSend && openConnections.has(this) && Date.now() < end
    if (isWorthWaiting()) this.retry()
    this.confirmEdits()
    while (isWorthWaiting()) await wait(HAND_OVER_CHECK_MS)
    return this.#edits.isAcknowledged
  }

  destroy(): void {
    openConnections.delete(this)
    clearTimeout(this.#renewalTimer)
    this.provider.destroy()
  }

  /** One request at a time; the edits made meanwhile share the next. */
  async #confirm(): Promise<void> {
    if (this.#isConfirming) return
    this.#isConfirming = true
    try {
      // The edit that is being made, or the provider's half of the handshake, has to go out first.
      await Promise.resolve()
      do {
        const version = this.#edits.localContentVersion
        const receipt = await this.provider.requestReceipt()
        if (receipt === 'refused') this.#editsRefused()
        if (receipt !== 'taken') return
        this.#wereEditsRefused = false
        this.#edits.markSyncedThrough(version)
      } while (!this.#edits.isAcknowledged)
    } finally {
      this.#isConfirming = false
    }
  }

  /** That a cookie expires is no failure; that the next one is refused too is. */
  #refused(): void {
    console.warn('A notes room refused the session cookie; fetching a new one')
    if (this.#wasRefusedSinceSync) this.#fail()
    this.#wasRefusedSinceSync = true
    this.#renewIn(this.#renewalDelay.next())
  }

  /** A new cookie may carry a right that the last one lacked, and a note made seconds ago may not be known everywhere yet. */
  #denied(): void {
    if (this.#accessDeniedRetried) {
      return this.#fail({ error: translate('desktop:notes.accessDenied', 'You do not have access to this note'), isRetryable: false })
    }
    this.#accessDeniedRetried = true
    this.#renewIn(this.#renewalDelay.next())
  }

  /** A new connection hands over the whole document once more, and a new cookie may carry the right to write. */
  #editsRefused(): void {
    if (this.#wereEditsRefused) {
      return this.#set({ error: translate('desktop:notes.readOnly', 'You can read this note, but not change it'), isRetryable: false })
    }
    this.#wereEditsRefused = true
    this.provider.disconnect()
    this.#renewIn(this.#renewalDelay.next())
  }

  #renewIn(delayMs: number): void {
    clearTimeout(this.#renewalTimer)
    this.#renewalTimer = setTimeout(() => detach(this.#renew(), 'reconnect to a notes room'), delayMs)
  }

  async #renew(): Promise<void> {
    const cookie = await renewRealtimeSessionCookie().catch(() => undefined)
    if (!openConnections.has(this) || this.provider.synced) return
    if (cookie) {
      this.#failedOpenings = 0
      return this.provider.connect(cookie)
    }
    this.#fail()
    this.#renewIn(this.#renewalDelay.next())
  }

  #fail(reason?: Partial<RoomState>): void {
    const error = translate('desktop:notes.connectionFailed', 'This note has no connection')
    this.#set({ connectionStatus: 'disconnected', syncStatus: 'failed', error, ...reason })
  }

  #set(change: Partial<RoomState>): void {
    this.#state = { ...this.#state, ...change }
    // A destroyed provider still reports that its socket has closed.
    if (openConnections.has(this)) this.#onChange(this.#state)
  }
}
