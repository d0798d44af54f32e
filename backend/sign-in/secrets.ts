import { randomBytes } from 'node:crypto'

/** Random texts that stand for something, and only for a while. */
export class Secrets<Meaning> {
  readonly #lifetimeMs: number
  readonly #meanings = new Map<string, { meaning: Meaning; expiresAt: number }>()

  constructor(lifetimeMs: number) {
    this.#lifetimeMs = lifetimeMs
  }

  issue(meaning: Meaning): { secret: string; expiresAt: number } {
    const now = Date.now()
    // An expired secret is kept for a while, so that whoever brings it can be told.
    for (const [secret, { expiresAt }] of this.#meanings) if (expiresAt + this.#lifetimeMs <= now) this.#meanings.delete(secret)
    const secret = randomBytes(32).toString('base64url')
    const expiresAt = now + this.#lifetimeMs
    this.#meanings.set(secret, { meaning, expiresAt })
    return { secret, expiresAt }
  }

  read(secret: string): Meaning | undefined {
    const entry = this.#meanings.get(secret)
    return entry && entry.expiresAt > Date.now() ? entry.meaning : undefined
  }

  hasExpired(secret: string): boolean {
    const entry = this.#meanings.get(secret)
    return entry !== undefined && entry.expiresAt <= Date.now()
  }

  /** Reads a secret that is good for one use. */
  take(secret: string): Meaning | undefined {
    const meaning = this.read(secret)
    this.#meanings.delete(secret)
    return meaning
  }
}
