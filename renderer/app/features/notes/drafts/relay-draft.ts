import * as Y from 'yjs'
import { translate } from '#packages/i18n/index.ts'
import { useNoteProvidersStore } from '../room/note-providers-store.ts'
import { RoomConnection } from '../room/room-connection.ts'
import type { RoomState } from '../room/room-state.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'

const FROM_DRAFT = Symbol('from the draft')
const FROM_ROOM = Symbol('from the room')

/** How to close the relay of each draft that has one. */
const closersByDraft = new WeakMap<LocalNoteDraft, () => void>()

export interface DraftRelay {
  retry(): void
  /** Ends the relay as soon as the room has the user's words or refuses them for good. */
  finish(): void
}

/** Whether the draft has a relay, be it one that only waits for its connection. */
export function isRelayed(draft: LocalNoteDraft): boolean {
  return closersByDraft.has(draft)
}

/**
 * Keeps a draft in step with the room of its meeting's note, through a document of its own: the editor never has the network in its
 * way. There is no relay when it cannot be opened or the draft belongs to another note; the draft then knows why.
 */
export function relayDraft(draft: LocalNoteDraft, noteId: string, viewId: string, sessionCookie: string): DraftRelay | undefined {
  if (!draft.identity.setNoteIdentity(noteId, viewId)) return undefined
  closersByDraft.get(draft)?.()

  const doc = new Y.Doc()
  Y.applyUpdate(doc, Y.encodeStateAsUpdate(draft.doc), FROM_DRAFT)
  let connection: RoomConnection
  try {
    connection = new RoomConnection({ noteId, viewId, doc, sessionCookie, edits: draft.sync, onChange: (state) => tellDraft(draft, state) })
  } catch (error) {
    doc.destroy()
    draft.sync.markFailed(error)
    return undefined
  }

  doc.on('update', (update, origin) => origin !== FROM_DRAFT && Y.applyUpdate(draft.doc, update, FROM_ROOM))
  const relay = (update: Uint8Array, _origin: unknown, _doc: Y.Doc, { local }: Y.Transaction) => {
    if (!local) return
    Y.applyUpdate(doc, update, FROM_DRAFT)
    connection.confirmEdits()
  }
  draft.doc.on('update', relay)
  useNoteProvidersStore.getState().registerProvider(noteId, viewId, connection.provider)
  let stopWaiting: (() => void) | undefined

  function close(): void {
    if (closersByDraft.get(draft) !== close) return
    closersByDraft.delete(draft)
    draft.doc.off('destroy', close)
    stopWaiting?.()
    draft.doc.off('update', relay)
    connection.destroy()
    doc.destroy()
    draft.sync.markDisconnected()
  }
  closersByDraft.set(draft, close)
  draft.doc.on('destroy', close)

  function closeIfDone(): void {
    if (!connection.hasEditsToSend) close()
  }

  return {
    retry: () => connection.retry(),
    finish() {
      useNoteProvidersStore.getState().unregisterProvider(noteId, viewId)
      stopWaiting = draft.subscribe(closeIfDone)
      connection.confirmEdits()
      closeIfDone()
    }
  }
}

/** That the draft is synced is told by the room's receipt. */
function tellDraft(draft: LocalNoteDraft, { error, isRetryable }: RoomState): void {
  if (!error) return draft.sync.markSyncing()
  const reason = isRetryable
    ? translate('desktop:notes.syncInterrupted', 'The connection was interrupted.')
    : translate('desktop:notes.createdNoteDenied', 'You do not have access to the created note.')
  draft.sync.markFailed(new Error(reason))
}
