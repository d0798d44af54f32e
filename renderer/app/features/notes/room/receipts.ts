import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import { messageSync, type WebsocketProvider } from 'y-partykit/provider'
import { messageYjsSyncStep1, messageYjsSyncStep2 } from 'y-protocols/sync'
import * as Y from 'yjs'

/** Whether the room has the edits. Nobody knows while it is not synced, or when the connection ends before the answer. */
export type Receipt = 'taken' | 'refused' | 'unknown'

/**
 * The sync protocol confirms nothing: a socket takes messages long after its network has gone, and a room that lets the user only
 * read drops the edits without a word. But a room works through its messages in order, so what it answers to a later request to
 * sync shows whether it took them. The returned function makes such a request for all edits so far.
 */
export function createReceipts(provider: WebsocketProvider): () => Promise<Receipt> {
  const awaited: { edits: Uint8Array; answer: (receipt: Receipt) => void }[] = []

  const readSyncMessage = provider.messageHandlers[messageSync]!
  provider.messageHandlers[messageSync] = (encoder, decoder, ...rest) => {
    // The answer that completes the handshake was asked for by the provider.
    const isReceipt = provider.synced && decoding.peekVarUint(decoder) === messageYjsSyncStep2
    const copy = decoding.clone(decoder)
    readSyncMessage(encoder, decoder, ...rest)
    const request = isReceipt && awaited.shift()
    if (!request) return
    decoding.readVarUint(copy)
    request.answer(contains(decoding.readVarUint8Array(copy), request.edits) ? 'taken' : 'refused')
  }
  provider.on('connection-close', () => {
    for (const { answer } of awaited.splice(0)) answer('unknown')
  })

  return async () => {
    const socket = provider.ws
    if (!provider.synced || !socket || socket.readyState !== socket.OPEN) return 'unknown'
    const lastBits = stateBeforeLastBits(provider.doc)
    const request = encoding.encode((encoder) => {
      encoding.writeVarUint(encoder, messageSync)
      encoding.writeVarUint(encoder, messageYjsSyncStep1)
      encoding.writeVarUint8Array(encoder, lastBits)
    })
    const edits = Y.encodeStateAsUpdate(provider.doc, lastBits)
    socket.send(request)
    return await new Promise((answer) => awaited.push({ edits, answer }))
  }
}

/** Lacks only the last bit of what each writer has written. Nobody has that without all before it, so it stands for the whole. */
function stateBeforeLastBits(doc: Y.Doc): Uint8Array {
  const clocks = Y.decodeStateVector(Y.encodeStateVector(doc))
  return encoding.encode((encoder) => {
    encoding.writeVarUint(encoder, clocks.size)
    for (const [writer, clock] of clocks) {
      encoding.writeVarUint(encoder, writer)
      encoding.writeVarUint(encoder, clock - 1)
    }
  })
}

function contains(answer: Uint8Array, edits: Uint8Array): boolean {
  const written = Y.parseUpdateMeta(answer).to
  // Merged, as touching ranges may come apart.
  const deleted = Y.mergeDeleteSets([Y.decodeUpdate(answer).ds])
  return Y.snapshotContainsUpdate(Y.createSnapshot(deleted, written), edits)
}
