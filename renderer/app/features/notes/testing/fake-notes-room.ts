import * as decoding from 'lib0/decoding'
import * as encoding from 'lib0/encoding'
import { messageYjsSyncStep1, readSyncMessage, writeSyncStep1, writeUpdate } from 'y-protocols/sync'
import * as Y from 'yjs'

const MESSAGE_SYNC = 0
const LATENCY_MS = 10

/** What a room does with its sockets: serves them, drops what they write, closes them with a code, cannot be reached, or swallows all that they send. */
type Conduct = 'serve' | 'read-only' | 4401 | 4403 | 'unreachable' | 'silent'

/** The one room behind every socket of a test. */
export const room = {
  doc: new Y.Doc(),
  conduct: 'serve' as Conduct,
  /** Every socket that was ever made. */
  sockets: [] as FakeSocket[],
  /** A socket with this cookie never opens. */
  expiredCookie: '',
  get openSockets() {
    return room.sockets.filter(({ readyState }) => readyState === 1)
  },
  /** Changes the conduct, also towards the sockets that are open. */
  turn(conduct: Conduct) {
    room.conduct = conduct
    for (const socket of room.openSockets) socket.obey()
  },
  reset() {
    Object.assign(room, { doc: new Y.Doc(), conduct: 'serve', sockets: [], expiredCookie: '' })
  }
}

class FakeSocket extends EventTarget {
  readonly OPEN = 1
  readonly url: string
  readonly #doc = room.doc
  readyState = 0

  constructor(url: string) {
    super()
    this.url = url
    room.sockets.push(this)
    setTimeout(() => this.#open(), LATENCY_MS)
  }

  send(message: Uint8Array): void {
    if (room.conduct !== 'serve' && room.conduct !== 'read-only') return
    const decoder = decoding.createDecoder(message)
    if (decoding.readVarUint(decoder) !== MESSAGE_SYNC) return this.#deliver(message)
    if (room.conduct === 'read-only' && decoding.peekVarUint(decoder) !== messageYjsSyncStep1) return
    this.#sync((encoder) => readSyncMessage(decoder, encoder, this.#doc, this))
  }

  close(code = 1000): void {
    if (this.readyState > 1) return
    this.readyState = 2
    this.#doc.off('update', this.#spread)
    setTimeout(() => this.dispatchEvent(Object.assign(new Event('close'), { code })))
  }

  obey(): void {
    if (typeof room.conduct === 'number') return this.close(room.conduct)
    if (room.conduct === 'unreachable') this.#fail()
  }

  #fail(): void {
    this.dispatchEvent(new Event('error'))
    this.close(1006)
  }

  #open(): void {
    if (this.readyState !== 0) return
    if (this.url.endsWith(`session=${room.expiredCookie}`)) return this.#fail()
    if (room.conduct !== 'unreachable') {
      this.readyState = 1
      this.#doc.on('update', this.#spread)
      this.#sync((encoder) => writeSyncStep1(encoder, this.#doc))
      this.dispatchEvent(new Event('open'))
    }
    this.obey()
  }

  readonly #spread = (update: Uint8Array, origin: unknown) => origin !== this && this.#sync((encoder) => writeUpdate(encoder, update))

  #sync(write: (encoder: encoding.Encoder) => void): void {
    const message = encoding.encode((encoder) => {
      encoding.writeVarUint(encoder, MESSAGE_SYNC)
      write(encoder)
    })
    if (message.length > 1) this.#deliver(message)
  }

  #deliver(data: Uint8Array): void {
    setTimeout(() => this.readyState === 1 && this.dispatchEvent(Object.assign(new Event('message'), { data })), LATENCY_MS)
  }
}

// The provider library takes the class when it is loaded, so a test imports this file before it.
Object.assign(globalThis, { WebSocket: FakeSocket })
