import type { ContentfulStatusCode } from 'hono/utils/http-status'
import { Problem } from '../http/problem.ts'
import type { Records } from '../storage/records.ts'
import { stableId } from '../team/stable-id.ts'
import { acquireLease, connectionsOf, registerConnection, releaseLease } from './connections.ts'
import { HistoryImports } from './history-imports.ts'
import { messagesOf } from './messages.ts'
import { organizationPolicy } from './policies.ts'
import type { OrganizationPolicyRecord, TextMessageRecord } from './text-records.ts'

const KEPT_REQUESTS = 5000
const FAR_FUTURE = '9999-01-01T00:00:00.000Z'

interface TextsMisbehaviour {
  /** 503 unless given. A stalled request is never answered. */
  status?: number | 'stall'
  /** Meets only the requests that match, written as in `requests`. */
  only?: RegExp
  /** Without it, until it is called off. */
  times?: number
  /** The work is done, and only its answer is lost. */
  afterWork?: boolean
}

/** What tests do to text sync from the backend's side, and what they see of it. */
export class TextsControls {
  /** In the order of their arrival, such as "POST /api/v1/imessage_connections". */
  readonly requests: string[] = []
  readonly #records: Records
  readonly #holds = new Set<{ only: RegExp; afterWork: boolean; released: Promise<void> }>()
  #misbehaviour: (TextsMisbehaviour & { times: number }) | undefined

  constructor(records: Records) {
    this.#records = records
  }

  /** Without an argument all is well again. */
  misbehave(misbehaviour?: TextsMisbehaviour): void {
    this.#misbehaviour = misbehaviour && { times: Infinity, ...misbehaviour }
  }

  /** Lets the requests that match wait, before their work or with their answer, until the function that it returns is called. */
  hold(only: RegExp, { afterWork = false } = {}): () => void {
    let release: () => void
    const hold = { only, afterWork, released: new Promise<void>((resolve) => (release = resolve)) }
    this.#holds.add(hold)
    return () => {
      this.#holds.delete(hold)
      release()
    }
  }

  /** Another Mac of this person takes the lease, and keeps it until `freeLease`. */
  giveLeaseToAnotherDevice(userId: string): void {
    this.freeLease(userId)
    const { id } = acquireLease(this.#records, registerConnection(this.#records, userId, stableId('another device')))
    this.#records.of('imessage_connection').change(id, { lease_expires_at: FAR_FUTURE })
  }

  /** The lease runs out, whoever holds it. */
  freeLease(userId: string): void {
    for (const connection of connectionsOf(this.#records, userId)) releaseLease(this.#records, connection)
  }

  revoke(userId: string): void {
    for (const connection of connectionsOf(this.#records, userId)) {
      const imports = new HistoryImports(this.#records, connection)
      for (const { id } of imports.list()) imports.end(id, 'revoked', 'connection_revoked')
      this.#records.of('imessage_connection').change(connection.id, { status: 'revoked', lease_expires_at: null, sync_enabled: false })
    }
  }

  forgetConnections(userId: string): void {
    for (const { id } of connectionsOf(this.#records, userId)) this.#records.of('imessage_connection').delete(id)
  }

  /** Other exclusions make a new revision; a policy that is only out of reach stays the same one. */
  changeOrganizationPolicy(change: Partial<Pick<OrganizationPolicyRecord, 'excluded_contact_ids' | 'is_available'>>): void {
    const policy = organizationPolicy(this.#records)
    const revision = policy.revision + (change.excluded_contact_ids ? 1 : 0)
    this.#records.of('imessage_organization_policy').put({ ...policy, ...change, revision })
  }

  /** Oldest first. */
  messagesOf(userId: string): TextMessageRecord[] {
    return messagesOf(this.#records, userId)
  }

  /** Takes a request through the trouble that waits for it. */
  async attend(request: string, work: () => Promise<void>): Promise<void> {
    if (this.requests.push(request) > KEPT_REQUESTS) this.requests.shift()
    const holds = [...this.#holds].filter(({ only }) => only.test(request))
    for (const { afterWork, released } of holds) if (!afterWork) await released
    const misbehaviour = this.#misbehaviourFor(request)
    if (!misbehaviour || misbehaviour.afterWork) await work()
    for (const { released } of holds) await released
    if (!misbehaviour) return
    const { status = 503 } = misbehaviour
    if (status === 'stall') await new Promise(() => {})
    throw new Problem(status as ContentfulStatusCode, 'A test asked for this failure')
  }

  #misbehaviourFor(request: string): TextsMisbehaviour | undefined {
    const misbehaviour = this.#misbehaviour
    if (!misbehaviour || misbehaviour.times <= 0 || misbehaviour.only?.test(request) === false) return undefined
    misbehaviour.times--
    return misbehaviour
  }
}
