import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { Problem } from '../http/problem.ts'

/** What an address permits: a method on a path, with exactly these headers. */
interface Permit {
  method: 'GET' | 'PUT'
  path: string
  headers?: Record<string, string | undefined>
}

/** Addresses that carry their own permission, so that whoever has one needs no sign-in. They end with the backend. */
export class SignedAddresses {
  readonly #origin: string
  readonly #key = randomBytes(32)

  constructor(origin: string) {
    this.#origin = origin
  }

  sign(permit: Permit, expiresAt: number): string {
    return `${this.#origin}${permit.path}?expires=${expiresAt}&signature=${this.#signature(permit, String(expiresAt))}`
  }

  /** Refuses a request that is not the one that was signed, or that comes too late. */
  check(permit: Permit, { expires = '', signature = '' }: Record<string, string>): void {
    const [given, expected] = [Buffer.from(signature), Buffer.from(this.#signature(permit, expires))]
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) throw new Problem(403, 'The signature does not match')
    if (Number(expires) <= Date.now()) throw new Problem(403, 'The address has expired')
  }

  #signature({ method, path, headers = {} }: Permit, expires: string): string {
    return createHmac('sha256', this.#key)
      .update(JSON.stringify([method, path, headers, expires]))
      .digest('base64url')
  }
}
