import YPartyKitProvider from 'y-partykit/provider'
import { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'
import { buildPartyKitBaseUrl } from '../../../base/realtime/build-party-kit-base-url.ts'
import { createKeepalive } from './keepalive.ts'
import { createReceipts, type Receipt } from './receipts.ts'
import { RoomSocket } from './room-socket.ts'

const WS_CLOSE_CODE_AUTH_EXPIRED = 4401
const WS_CLOSE_CODE_ACCESS_DENIED = 4403
const KEEPALIVE_INTERVAL_MS = 10_000
const KEEPALIVE_MAX_DURATION_MS = 6 * 60 * 60_000

interface NotesRoomOptions {
  noteId: string
  viewId: string
  yjsDoc: Y.Doc
  sessionCookie: string | null
  awareness?: Awareness
  onOpen?: () => void
  onClose?: () => void
  onError?: (event: Event) => void
  onSync?: () => void
  /** The cookie has expired. As after `onAccessDenied`, the provider does not reconnect by itself. */
  onAuthError?: () => void
  onAccessDenied?: () => void
}

type Listener = (...values: never[]) => void

/** Keeps a document in step with its room, and reconnects by itself after an ordinary close. */
export interface NotesRoomProvider {
  readonly awareness: Awareness
  readonly synced: boolean
  /** Connects again, from now on with this cookie if one is given. */
  connect(sessionCookie?: string): void
  disconnect(): void
  destroy(): void
  /** Whether the room has taken all that was sent to it so far. */
  requestReceipt(): Promise<Receipt>
  on(event: string, listener: Listener): void
  off(event: string, listener: Listener): void
  once(event: string, listener: Listener): void
}

/** Opens the room of a note view. Throws when the build names no realtime host. */
export function createNotesPartyKitProvider(options: NotesRoomOptions): NotesRoomProvider {
  const { noteId, viewId, yjsDoc } = options
  const { host } = new URL(buildPartyKitBaseUrl('ws'))
  const awareness = options.awareness ?? new Awareness(yjsDoc)
  let cookie = options.sessionCookie ?? ''
  const provider = new YPartyKitProvider(host, `note-${noteId}-view-${viewId}`, yjsDoc, {
    party: 'notes',
    awareness,
    // The room expects the cookie to be encoded once more than the address needs.
    params: () => ({ session: encodeURIComponent(cookie) }),
    WebSocketPolyfill: RoomSocket,
    // Only the room decides who gets to see a note.
    disableBc: true
  })
  const keepalive = createKeepalive({
    provider,
    awareness,
    noteId,
    viewId,
    intervalMs: KEEPALIVE_INTERVAL_MS,
    maxDurationMs: KEEPALIVE_MAX_DURATION_MS
  })

  provider.on('status', ({ status }: { status: string }) => {
    if (status === 'connected') {
      // A room takes only a state that is newer than the first one, and than the one that it forgot with the last connection.
      const state = awareness.getLocalState()
      if (state) awareness.setLocalState(state)
      keepalive.start()
      options.onOpen?.()
    } else if (status === 'disconnected') {
      keepalive.stop()
      options.onClose?.()
    }
  })
  provider.on('sync', (isSynced: boolean) => isSynced && options.onSync?.())
  provider.on('connection-error', (event: Event) => options.onError?.(event))
  provider.on('connection-close', ({ code }: CloseEvent) => {
    if (code !== WS_CLOSE_CODE_AUTH_EXPIRED && code !== WS_CLOSE_CODE_ACCESS_DENIED) return
    provider.disconnect()
    keepalive.stop()
    if (code === WS_CLOSE_CODE_AUTH_EXPIRED) options.onAuthError?.()
    else options.onAccessDenied?.()
  })

  return {
    awareness,
    get synced() {
      // A socket that is being closed still counts as open for a moment.
      return provider.synced && provider.shouldConnect
    },
    connect(sessionCookie = cookie) {
      cookie = sessionCookie
      provider.connect()
    },
    disconnect: () => provider.disconnect(),
    destroy() {
      keepalive.stop()
      provider.destroy()
      // The library connects a moment after it is asked to, even when it was destroyed in between.
      queueMicrotask(() => provider.disconnect())
    },
    requestReceipt: createReceipts(provider),
    on: (event, listener) => provider.on(event, listener),
    off: (event, listener) => provider.off(event, listener),
    once: (event, listener) => provider.once(event, listener)
  }
}
