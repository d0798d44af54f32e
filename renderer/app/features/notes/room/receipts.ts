import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import { messageSync, type WebsocketProvider } from 'y-partykit/provider'
import { messageYjsSyncStep1, messageYjsSyncStep2 } from 'y-protocols/sync'
import * as Y from 'yjs'

/** Whether the room has the edits. Nobody knows while it is not synced, or when the connection ends before the answer. */
export type Receipt = 'taken' | 'refused' | 'unknown'

/** How many of each writer's edits somebody has, counted from the first. */
type Clocks = ReadonlyMap<number, number>

/**
 * The sync protocol confirms nothing: a socket takes messages long after its network has gone, and a room that lets the user only
 * read drops the edits without a word. But a room works through its messages in order, so what it answers to a later request to
 * sync shows whether it took them. The returned function makes such a request for all edits so far.
 */
export function createReceipts(provider: WebsocketProvider): () => Promise<Receipt> {
  const awaited: { since: Clocks; edits: Y.Snapshot; answer: (receipt: Receipt) => void }[] = []
  /** What the room is known to have. It says so itself when the connection begins. */
  let known: Clocks = new Map()

  const readSyncMessage = provider.messageHandlers[messageSync]!
  provider.messageHandlers[messageSync] = (encoder, decoder, ...rest) => {
    const copy = decoding.clone(decoder)
    const step = decoding.readVarUint(copy)
    // The answer that completes the handshake was asked for by the provider.
    const request = provider.synced && step === messageYjsSyncStep2 ? awaited.shift() : undefined
    readSyncMessage(encoder, decoder, ...rest)
    if (step === messageYjsSyncStep1) known = Y.decodeStateVector(decoding.readVarUint8Array(copy))
    if (!request) return
    const { structs, ds } = Y.decodeUpdate(decoding.readVarUint8Array(copy))
    known = withoutGaps(request.since, structs)
    request.answer(contains(known, ds, request.edits) ? 'taken' : 'refused')
  }
  provider.on('connection-close', () => {
    for (const { answer } of awaited.splice(0)) answer('unknown')
  })

  return async () => {
    const socket = provider.ws
    if (!provider.synced || !socket || socket.readyState !== socket.OPEN) return 'unknown'
    const since = known
    const request = encoding.encode((encoder) => {
      encoding.writeVarUint(encoder, messageSync)
      encoding.writeVarUint(encoder, messageYjsSyncStep1)
      encoding.writeVarUint8Array(encoder, Y.encodeStateVector(new Map(since)))
    })
    const edits = Y.snapshot(provider.doc)
    socket.send(request)
    return await new Promise((answer) => awaited.push({ since, edits, answer }))
  }
}

/**
 * What the room has after an answer with these edits. It also answers with edits that it only holds back, since they build on some that it
 * has dropped: there is a gap before them.
 */
function withoutGaps(since: Clocks, structs: ReturnType<typeof Y.decodeUpdate>['structs']): Clocks {
  const clocks = new Map(since)
  for (const struct of structs) {
    const { client, clock } = struct.id
    const reached = clocks.get(client) ?? 0
    if (!(struct instanceof Y.Skip) && clock <= reached) clocks.set(client, Math.max(reached, clock + struct.length))
  }
  return clocks
}

function contains(clocks: Clocks, deleted: Y.Snapshot['ds'], edits: Y.Snapshot): boolean {
  const isWritten = [...edits.sv].every(([writer, clock]) => (clocks.get(writer) ?? 0) >= clock)
  // Merged, as touching ranges may come apart.
  return isWritten && Y.equalDeleteSets(Y.mergeDeleteSets([deleted]), Y.mergeDeleteSets([deleted, edits.ds]))
}
