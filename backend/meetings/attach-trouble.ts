import { Problem } from '../http/problem.ts'

/** The trouble that tests make for the saving of sentences. */
export class AttachTrouble {
  /** So many requests have met it. */
  count = 0
  #kind: 'fail' | 'stall' | undefined

  /** From now on every request fails, or gets no answer. Without a kind all is well again. */
  misbehave(kind?: 'fail' | 'stall'): void {
    this.#kind = kind
    this.count = 0
  }

  async befall(): Promise<void> {
    if (!this.#kind) return
    this.count++
    if (this.#kind === 'fail') throw new Problem(503, 'A test asked for this failure')
    await new Promise(() => {})
  }
}
