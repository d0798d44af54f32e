/*
 * Links two in-memory Yjs documents and their awareness states, so that two editors on one page
 * can work together without a server. One `forward` is needed for each direction.
 */
import { applyAwarenessUpdate, Awareness, encodeAwarenessUpdate } from 'y-protocols/awareness'
import { applyUpdate, Doc } from 'yjs'
import type { CollabUser, CollaborationProvider } from '../index.ts'

/** Somebody with a copy of the note. */
export interface Collaborator {
  user: CollabUser
  ydoc: Doc
  provider: CollaborationProvider
}

const FROM_AFAR = 'remote'

function collaborator(name: string, color: string): Collaborator {
  const ydoc = new Doc()
  return {
    user: { id: name, name, color, avatar: '' },
    ydoc,
    provider: { awareness: new Awareness(ydoc), synced: true, on() {}, off() {} }
  }
}

/** A change arrives a moment later, as it would through a room. */
function forward(from: Collaborator, to: Collaborator): void {
  // This needs no check of the origin: Yjs fires no update for a change that a document already
  // has, so an echo ends there.
  from.ydoc.on('update', (update) => queueMicrotask(() => applyUpdate(to.ydoc, update, FROM_AFAR)))
  from.provider.awareness.on('update', (_: unknown, origin: unknown) => {
    // What came from the other side is the other person's state, and calls for no answer with
    // one's own.
    if (origin === FROM_AFAR) return
    const update = encodeAwarenessUpdate(from.provider.awareness, [from.ydoc.clientID])
    queueMicrotask(() => applyAwarenessUpdate(to.provider.awareness, update, FROM_AFAR))
  })
}

/** Two people on one new note. */
export function twoCollaborators(): [Collaborator, Collaborator] {
  const ada = collaborator('Ada', '#85C1E9')
  const ben = collaborator('Ben', '#FFA07A')
  forward(ada, ben)
  forward(ben, ada)
  return [ada, ben]
}
