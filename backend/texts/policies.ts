/*
 * Decides whether texts with a handle may be kept, for which contact, and from when on. The
 * owner's policy and the organization's are read once when Policies is built, while the user, the
 * contacts and the lists are looked up at each judgement. A verdict is a plain value with a
 * reason, and callers choose whether to report it, throw or end an import. Revisions let them
 * notice that a client decided by an older policy.
 */
import * as z from 'zod'
import type { ImessageEligibility } from '#packages/openapi-client/operations/index.ts'
import { conflict, type Problem } from '../http/problem.ts'
import type { ContactRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { organization } from '../team/people.ts'
import { stableId } from '../team/stable-id.ts'
import type { ConnectionRecord, Exclusion, OrganizationPolicyRecord, OwnerPolicyRecord } from './text-records.ts'

/** The fields in which a request says which policies it went by. */
export const KNOWN_REVISIONS = { known_owner_policy_revision: z.int(), known_organization_policy_revision: z.int() }

export function ownerPolicy(records: Records, userId: string): OwnerPolicyRecord {
  // A user without a stored policy is at revision 0 with nothing synced. Reading stores nothing;
  // the first change does, as revision 1.
  const first = { id: userId, revision: 0, auto_sync_since: null, exclusions: [], synced_chats: [], dismissed_chats: [] }
  return records.of('imessage_policy').get(userId) ?? first
}

export function organizationPolicy(records: Records): OrganizationPolicyRecord {
  const first = { id: organization.id, revision: 1, excluded_contact_ids: [stableId('viktor')], is_available: true }
  return records.of('imessage_organization_policy').get(organization.id) ?? first
}

export function policyStale(): Problem {
  return conflict('The sync policy has changed', { code: 'policy_stale' })
}

/**
 * The contact is named only when the refusal came after a single contact was found.
 */
export function ineligible(reason: string, normalized_value: string | null, contact_id: string | null = null): ImessageEligibility {
  return { eligible: false, reason, contact_id, normalized_value, live_eligible_from: null }
}

/** The two policies over one connection, as they stand now. */
export class Policies {
  readonly owner: OwnerPolicyRecord
  readonly #organization: OrganizationPolicyRecord
  readonly #records: Records
  readonly #connection: ConnectionRecord

  constructor(records: Records, connection: ConnectionRecord) {
    this.#records = records
    this.#connection = connection
    this.owner = ownerPolicy(records, connection.user_id)
    this.#organization = organizationPolicy(records)
  }

  get revisions(): { owner_policy_revision: number; organization_policy_revision: number } {
    return { owner_policy_revision: this.owner.revision, organization_policy_revision: this.#organization.revision }
  }

  areAt(ownerRevision: number, organizationRevision: number): boolean {
    return ownerRevision === this.owner.revision && organizationRevision === this.#organization.revision
  }

  /** Who is on an excluded list that is gone or inactive is not known, so nobody can be let through. */
  get areListsKnown(): boolean {
    // Ended exclusions and those of single contacts need no list. Without an open list exclusion
    // the answer is therefore true.
    return this.owner.exclusions.every(({ subject_type, subject_id, ended_at }) => {
      if (subject_type !== 'contact_list' || ended_at !== null) return true
      const list = this.#records.of('domain_object_list').get(subject_id)
      return list !== undefined && list.processing_status !== 'INACTIVE'
    })
  }

  /** Whether the texts with a normalised handle may be kept, and as whose. */
  judge(handle: string | null): ImessageEligibility {
    // The first reason that applies is the one given, so the order of these checks decides what
    // the client is told.
    if (this.#connection.status === 'revoked') return ineligible('connection_revoked', handle)
    const user = this.#records.of('user').get(this.owner.id)
    if (user?.organization_association_status !== 'ACTIVE') return ineligible('owner_inactive', handle)
    if (!handle) return ineligible('invalid_handle', null)
    const contacts = this.#records.of('contact').all()
    // E-mail addresses are compared with the stored one in lower case, phone numbers exactly as
    // stored. A second match refuses the handle, since nothing tells whose texts they would be.
    const [contact, another] = contacts.filter((one) => one.primary_email.toLowerCase() === handle || one.phone_numbers?.includes(handle))
    if (!contact) return ineligible('no_eligible_contact', handle)
    return another ? ineligible('ambiguous_contact', handle) : this.#judgeContact(contact, handle)
  }

  #judgeContact(contact: ContactRecord, handle: string): ImessageEligibility {
    const refuse = (reason: string) => ineligible(reason, handle, contact.id)
    // Ended exclusions are kept in this list, because their ends move the starting time further
    // down.
    const exclusions = this.owner.exclusions.filter((exclusion) => covers(exclusion, contact))
    if (contact.is_locked) return refuse('contact_not_editable')
    if (this.#organization.excluded_contact_ids.includes(contact.id)) return refuse('excluded_by_organization')
    if (exclusions.some(({ ended_at }) => ended_at === null)) return refuse('excluded_by_owner')
    // Comes after the exclusions that are certain, so those still give their own reason. Only a
    // contact that passed them is left undecided by a missing list.
    if (!this.#organization.is_available || !this.areListsKnown) return refuse('policy_unavailable')

    const chat = this.owner.synced_chats.find((synced) => synced.handle === handle)
    // The earlier of the two starts counts: a chat enabled at 9:00 under automatic sync since
    // 11:00 is synced since 9:00. With neither, the contact is not synced.
    const [syncedSince] = inOrder([chat?.enabled_at, this.owner.auto_sync_since])
    if (!syncedSince) return refuse('not_synced')
    // What was written while the contact was excluded stays out.
    const live_eligible_from = inOrder([syncedSince, ...exclusions.map(({ ended_at }) => ended_at)]).at(-1) ?? null
    // By now every exclusion that covers the contact has ended, and the latest of all these times
    // wins. Sync since 9:00 with an exclusion ended at 12:00 gives 12:00; one that ended at 8:00
    // leaves 9:00.
    return { eligible: true, reason: 'eligible', contact_id: contact.id, normalized_value: handle, live_eligible_from }
  }
}

function covers({ subject_type, subject_id }: Exclusion, contact: ContactRecord): boolean {
  return subject_type === 'contact' ? subject_id === contact.id : (contact.contact_list_ids ?? []).includes(subject_id)
}

function inOrder(times: (string | null | undefined)[]): string[] {
  // Sorting as text gives the order of time because these times share the ISO form in UTC. Missing
  // ones are dropped, so the result may be empty.
  return times.filter((time) => typeof time === 'string').sort()
}
