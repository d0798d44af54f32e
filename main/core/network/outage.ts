import { network } from './network.ts'

/** Its users wait for up to so much of its length once it is over. */
const SHARE = 1 / 8
const LONGEST_PAUSE_MS = 120_000

/**
 * The time for which a peer cannot be reached. The longer that is, the more rarely the peer is tried: all apps wait for it, and together would
 * hold it down when it is back. Once the network is back it is tried at once. When the computer itself was offline, a new outage begins then.
 */
export class Outage {
  #beganAt = performance.now()
  #triedAt = this.#beganAt
  #pauseMs = 0
  #returnCount = network.returnCount
  #onlineCount = network.onlineCount

  /** The peer is tried now, and then left alone for a while. */
  noteTry(): void {
    this.#triedAt = performance.now()
    if (network.onlineCount > this.#onlineCount) this.#beganAt = this.#triedAt
    this.#returnCount = network.returnCount
    this.#onlineCount = network.onlineCount
    const longestMs = Math.min((this.#triedAt - this.#beganAt) * SHARE, LONGEST_PAUSE_MS)
    this.#pauseMs = (longestMs * (1 + Math.random())) / 2
  }

  /** How long it is still left alone. */
  get restMs(): number {
    return network.returnCount > this.#returnCount ? 0 : Math.max(0, this.#triedAt + this.#pauseMs - performance.now())
  }
}
