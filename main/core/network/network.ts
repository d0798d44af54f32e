import { EventEmitter } from 'node:events'

/** An answer that comes sooner after the last one is no news: of a backend that is half up, every other request may fail. */
const SILENCE_MS = 30_000

/**
 * Notices that the computer's network is back, so that whoever tries something ever more rarely tries it at once. Of a fault of the backend
 * this says nothing: after that, all apps must not come at the same moment.
 */
class Network extends EventEmitter<{ back: [] }> {
  #returnCount = 0
  #onlineCount = 0
  #answeredAt = -Infinity
  #hasFailed = false

  /** How often it has come back. */
  get returnCount(): number {
    return this.#returnCount
  }

  /** How often the computer has said so itself. Until everybody can be reached, it can take moments more. */
  get onlineCount(): number {
    return this.#onlineCount
  }

  noteOnline(): void {
    this.#onlineCount++
    this.#noteBack()
  }

  /** What has become of a request: also a refusal is an answer. */
  noteRequest(isAnswered: boolean): void {
    if (!isAnswered) return void (this.#hasFailed = true)
    const isNews = this.#hasFailed && performance.now() - this.#answeredAt >= SILENCE_MS
    this.#hasFailed = false
    this.#answeredAt = performance.now()
    if (isNews) this.#noteBack()
  }

  #noteBack(): void {
    this.#returnCount++
    this.emit('back')
  }
}

export const network = new Network()
