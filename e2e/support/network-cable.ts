import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import type { Backend } from '../../backend/start-backend.ts'

/** The one way from the app to its backend. Pulling it out breaks every connection, and each new one until it is in again. */
export class NetworkCable {
  readonly #sockets = new Set<Socket>()
  // It keeps its port while it is out. Another test's backend could get it otherwise, and would refuse this one's user.
  readonly #server = createServer((near) => {
    if (!this.#isIn) return void near.destroy()
    const far = connect(this.#backendPort, 'localhost')
    for (const [socket, other] of [
      [near, far],
      [far, near]
    ] as const) {
      this.#sockets.add(socket)
      socket.pipe(other)
      socket.on('error', () => {})
      socket.on('close', () => {
        this.#sockets.delete(socket)
        other.destroy()
      })
    }
  }).unref()
  readonly #backendPort: number
  #isIn = true

  private constructor({ origin }: Backend) {
    this.#backendPort = Number(new URL(origin).port)
  }

  static async to(backend: Backend): Promise<NetworkCable> {
    const cable = new NetworkCable(backend)
    await once(cable.#server.listen(0, 'localhost'), 'listening')
    return cable
  }

  /** The backend's address at this end. */
  get origin(): string {
    return `http://localhost:${(this.#server.address() as AddressInfo).port}`
  }

  plugIn(): void {
    this.#isIn = true
  }

  pullOut(): void {
    this.#isIn = false
    for (const socket of this.#sockets) socket.destroy()
  }
}
