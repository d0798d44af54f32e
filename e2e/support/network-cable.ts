import { once } from 'node:events'
import { connect, createServer, type Socket } from 'node:net'
import type { Backend } from '../../backend/start-backend.ts'

/** The one way from the app to its backend. Pulling it out breaks every connection, and no new one is taken until it is in again. */
export class NetworkCable {
  #isDead = false
  readonly #sockets = new Set<Socket>()
  readonly #server = createServer((near) => {
    if (this.#isDead) return this.#hold(near)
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
  })
  readonly #backendPort: number
  /** None of those that systems give away: while the cable is out, another test's backend could get it, and would refuse this one's user. */
  readonly #port = 20_000 + Math.floor(Math.random() * 10_000)

  private constructor({ origin }: Backend) {
    this.#backendPort = Number(new URL(origin).port)
  }

  static async to(backend: Backend): Promise<NetworkCable> {
    const cable = new NetworkCable(backend)
    await cable.plugIn()
    return cable
  }

  /** The backend's address at this end. */
  get origin(): string {
    return `http://localhost:${this.#port}`
  }

  async plugIn(): Promise<void> {
    await once(this.#server.listen(this.#port, 'localhost'), 'listening')
  }

  pullOut(): void {
    this.#server.close()
    for (const socket of this.#sockets) socket.destroy()
  }

  /** The laptop leaves its network: every connection seems to stand, also a new one, and nothing passes. */
  goDead(): void {
    this.#isDead = true
    for (const socket of this.#sockets) this.#hold(socket)
  }

  /** It is in another one. What went into the old connections never arrives. */
  comeBack(): void {
    this.#isDead = false
    for (const socket of this.#sockets) socket.destroy()
  }

  #hold(socket: Socket): void {
    this.#sockets.add(socket)
    socket.on('error', () => {})
    socket.unpipe()
    socket.pause()
  }
}
