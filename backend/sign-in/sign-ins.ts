import { createHash, randomBytes } from 'node:crypto'
import type { OrganizationRecord, UserRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { Secrets } from './secrets.ts'

const SEALED_TOKEN_LIFETIME_MS = 10 * 60_000

/** What a desktop app keeps of a sign-in. */
export interface DesktopSession {
  token: string
  user_id: string
  organization_id: string
  user_email: string
}

type RefusalCode = 'missing_authentication' | 'invalid_authentication' | 'cross_tenant_mismatch'

/** Whose request it is, or why that isn't known. */
export type Identity = { user: UserRecord; refusal?: undefined } | { user?: undefined; refusal: RefusalCode }

/** Who is signed in on which desktop app. */
export class SignIns {
  readonly #records: Records
  readonly #sealed = new Secrets<string>(SEALED_TOKEN_LIFETIME_MS)
  readonly #unsealed = new Set<string>()

  constructor(records: Records) {
    this.#records = records
  }

  get organization(): OrganizationRecord {
    const [organization] = this.#records.of('organization').all()
    if (!organization) throw new Error('The backend has no organization')
    return organization
  }

  /** What the browser hands to the desktop app; it opens one session, and only here. */
  seal(userId: string): string {
    return this.#sealed.issue(userId).secret
  }

  unseal(sealed: string): DesktopSession | undefined {
    const userId = this.#sealed.take(sealed)
    if (userId === undefined) return undefined
    this.#unsealed.add(sealed)
    return this.signIn(userId)
  }

  /** Whether a desktop app has taken up what the browser handed to it. */
  wasUnsealed(sealed: string): boolean {
    return this.#unsealed.has(sealed)
  }

  signIn(userId: string): DesktopSession | undefined {
    const user = this.#records.of('user').get(userId)
    if (!user) return undefined
    const token = randomBytes(32).toString('base64url')
    this.#records.of('desktop_sign_in').put({ id: digest(token), user_id: userId, created_at: new Date().toISOString() })
    return { token, user_id: user.id, organization_id: this.organization.id, user_email: user.email }
  }

  /** A token counts only together with the ids that it was issued with. */
  identify(header: (name: string) => string | undefined): Identity {
    const token = header('authorization')?.match(/^Bearer (\S+)$/)?.[1]
    if (!token) return { refusal: 'missing_authentication' }
    const signIn = this.#records.of('desktop_sign_in').get(digest(token))
    const user = signIn && this.#records.of('user').get(signIn.user_id)
    if (!user) return { refusal: 'invalid_authentication' }
    const email = header('x-kiroa-user-email')
    const matches =
      header('x-kiroa-user-id') === user.id &&
      header('x-kiroa-org-id') === this.organization.id &&
      (email === undefined || email === user.email)
    return matches ? { user } : { refusal: 'cross_tenant_mismatch' }
  }
}

function digest(token: string): string {
  return createHash('sha256').update(token).digest('hex')
}
