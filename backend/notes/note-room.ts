import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import type { WebSocket } from 'ws'
import { applyAwarenessUpdate, Awareness, encodeAwarenessUpdate, removeAwarenessStates } from 'y-protocols/awareness'
import { messageYjsSyncStep1, messageYjsSyncStep2, writeSyncStep1, writeSyncStep2, writeUpdate } from 'y-protocols/sync'
import * as Y from 'yjs'
import type { ViewDocument } from './view-document.ts'

const MESSAGE_SYNC = 0
const MESSAGE_AWARENESS = 1
const MESSAGE_QUERY_AWARENESS = 3

interface AwarenessChange {
  added: number[]
  updated: number[]
  removed: number[]
}

/** Everybody who has one note view open, kept in step by the Yjs sync and awareness protocol. */
export class NoteRoom {
  readonly #document: ViewDocument
  readonly #doc: Y.Doc
  readonly #awareness: Awareness
  readonly #saved: () => Promise<void>
  /** With the ids under which each has shown itself to the others. */
  readonly #visitors = new Map<WebSocket, Set<number>>()

  /** `saved` waits until every change of the document so far is stored. */
  constructor(document: ViewDocument, saved: () => Promise<void>) {
    const { doc } = document
    this.#document = document
    this.#doc = doc
    this.#saved = saved
    this.#awareness = new Awareness(doc)
    this.#awareness.setLocalState(null)
    this.#awareness.on('update', this.#spreadAwareness)
    doc.on('update', this.#spreadUpdate)
  }

  get isEmpty(): boolean {
    return this.#visitors.size === 0
  }

  join(visitor: WebSocket): void {
    this.#visitors.set(visitor, new Set())
    visitor.send(syncMessage((encoder) => writeSyncStep1(encoder, this.#doc)))
    if (this.#awareness.getStates().size > 0) visitor.send(this.#awarenessMessage())
  }

  leave(visitor: WebSocket): void {
    const clientIds = [...(this.#visitors.get(visitor) ?? [])]
    this.#visitors.delete(visitor)
    removeAwarenessStates(this.#awareness, clientIds, null)
  }

  /** Throws when the message is none of the protocol. */
  receive(visitor: WebSocket, message: Uint8Array, isReadOnly = false): void {
    const decoder = decoding.createDecoder(message)
    const type = decoding.readVarUint(decoder)
    if (type === MESSAGE_SYNC) {
      const step = decoding.readVarUint(decoder)
      if (step === messageYjsSyncStep1 || !isReadOnly) this.#sync(visitor, step, decoding.readVarUint8Array(decoder))
    } else if (type === MESSAGE_AWARENESS) applyAwarenessUpdate(this.#awareness, decoding.readVarUint8Array(decoder), visitor)
    else if (type === MESSAGE_QUERY_AWARENESS) visitor.send(this.#awarenessMessage())
    else throw new Error(`There is no message of type ${type}`)
  }

  close(): void {
    this.#doc.off('update', this.#spreadUpdate)
    this.#awareness.destroy()
    this.#document.mergeUpdates()
  }

  #sync(visitor: WebSocket, step: number, payload: Uint8Array): void {
    if (step === messageYjsSyncStep2) return this.#document.catchUp(payload, visitor)
    if (step !== messageYjsSyncStep1) return this.#document.takeIn(payload, visitor)
    const answer = syncMessage((encoder) => writeSyncStep2(encoder, this.#doc, payload))
    // A client takes the answer as the receipt for all that it sent before.
    this.#saved().then(
      () => visitor.send(answer),
      () => visitor.terminate()
    )
  }

  readonly #spreadUpdate = (update: Uint8Array, sender: unknown): void => {
    const message = syncMessage((encoder) => writeUpdate(encoder, update))
    for (const visitor of this.#visitors.keys()) if (visitor !== sender) visitor.send(message)
  }

  readonly #spreadAwareness = ({ added, updated, removed }: AwarenessChange, sender: WebSocket): void => {
    for (const clientId of [...added, ...updated]) {
      // A visitor can be back before their old socket is known to be dead.
      for (const [visitor, clientIds] of this.#visitors) {
        if (visitor === sender) clientIds.add(clientId)
        else clientIds.delete(clientId)
      }
    }
    // The sender gets it too: a client that hears nothing for long takes its connection for broken.
    const message = this.#awarenessMessage([...added, ...updated, ...removed])
    for (const visitor of this.#visitors.keys()) visitor.send(message)
  }

  #awarenessMessage(clientIds = [...this.#awareness.getStates().keys()]): Uint8Array {
    return encoding.encode((encoder) => {
      encoding.writeVarUint(encoder, MESSAGE_AWARENESS)
      encoding.writeVarUint8Array(encoder, encodeAwarenessUpdate(this.#awareness, clientIds))
    })
  }
}

function syncMessage(write: (encoder: encoding.Encoder) => void): Uint8Array {
  return encoding.encode((encoder) => {
    encoding.writeVarUint(encoder, MESSAGE_SYNC)
    write(encoder)
  })
}
