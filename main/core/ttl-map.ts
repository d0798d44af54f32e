/** Remembers keys, each for a while after it was last set, and at most so many at once: the oldest one makes room. */
export class TtlMap {
  readonly #limits: { max: number; ttl: number }
  readonly #expiries = new Map<string, number>()

  /** The time to live is given in milliseconds. */
  constructor(limits: { max: number; ttl: number }) {
    this.#limits = limits
  }

  has(key: string): boolean {
    const expiry = this.#expiries.get(key)
    if (expiry === undefined) return false
    if (Date.now() <= expiry) return true
    this.#expiries.delete(key)
    return false
  }

  set(key: string): void {
    const [oldest] = this.#expiries.keys()
    if (oldest !== undefined && this.#expiries.size >= this.#limits.max && !this.#expiries.has(key)) this.#expiries.delete(oldest)
    this.#expiries.set(key, Date.now() + this.#limits.ttl)
  }

  clear(): void {
    this.#expiries.clear()
  }
}
