import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import { messageSync, type WebsocketProvider } from 'y-partykit/provider'
import { messageYjsSyncStep2, writeSyncStep1 } from 'y-protocols/sync'

/**
 * The sync protocol confirms nothing, and a socket takes messages long after its network has gone. But a room works through its
 * messages in order, so its answer to a request to sync is a receipt for all that was sent before. The returned function asks for
 * one: false when the room is not synced, or the connection ends first.
 */
export function createReceipts(provider: WebsocketProvider): () => Promise<boolean> {
  const awaited: ((isReceived: boolean) => void)[] = []

  const readSyncMessage = provider.messageHandlers[messageSync]!
  provider.messageHandlers[messageSync] = (encoder, decoder, ...rest) => {
    // The answer that completes the handshake was asked for by the provider.
    const isReceipt = provider.synced && decoding.peekVarUint(decoder) === messageYjsSyncStep2
    readSyncMessage(encoder, decoder, ...rest)
    if (isReceipt) awaited.shift()?.(true)
  }
  provider.on('connection-close', () => {
    for (const answer of awaited.splice(0)) answer(false)
  })

  return async () => {
    const socket = provider.ws
    if (!provider.synced || !socket || socket.readyState !== socket.OPEN) return false
    const request = encoding.encode((encoder) => {
      encoding.writeVarUint(encoder, messageSync)
      writeSyncStep1(encoder, provider.doc)
    })
    socket.send(request)
    return await new Promise((resolve) => awaited.push(resolve))
  }
}
