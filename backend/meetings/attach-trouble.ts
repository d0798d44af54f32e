import { Problem } from '../http/problem.ts'

/** A failure, no answer, or a refusal with this status. */
export type AttachTroubleKind = 'fail' | 'stall' | 403 | 404 | 413

/** The trouble that tests make for the saving of sentences. */
export class AttachTrouble {
  /** So many requests have met it. */
  count = 0
  #kind: AttachTroubleKind | undefined

  /** From now on every request meets it. Without a kind all is well again. */
  misbehave(kind?: AttachTroubleKind): void {
    this.#kind = kind
    this.count = 0
  }

  async befall(): Promise<void> {
    if (!this.#kind) return
    this.count++
    if (this.#kind === 'stall') return await new Promise(() => {})
    throw new Problem(this.#kind === 'fail' ? 503 : this.#kind, 'A test asked for this failure')
  }
}
