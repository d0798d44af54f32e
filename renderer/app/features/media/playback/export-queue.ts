import { detach } from '../../../base/error-reporting/detach.ts'

/** Lets the recordings of one page be exported one after the other, since each export takes the disk and a core for itself. */
export class ExportQueue {
  readonly #waiting: { sessionId: string; run: () => Promise<void> }[] = []
  #preferred: string | undefined
  #isWorking = false

  /** The recording that the user is looking at need not wait for the others. */
  prefer(sessionId: string | undefined): void {
    this.#preferred = sessionId
  }

  add(sessionId: string, run: () => Promise<void>): void {
    this.#waiting.push({ sessionId, run })
    if (this.#isWorking) return
    this.#isWorking = true
    // All the cards of a page ask in one go; the first is chosen when they have.
    queueMicrotask(() => this.#next())
  }

  #next(): void {
    const preferred = this.#waiting.findIndex(({ sessionId }) => sessionId === this.#preferred)
    const [turn] = this.#waiting.splice(Math.max(preferred, 0), 1)
    this.#isWorking = turn !== undefined
    if (turn)
      detach(
        turn.run().finally(() => this.#next()),
        'export a recording'
      )
  }
}
