/*
 * Lets an owner read and change the sync policy, and asks what it says of a list of handles. Every
 * change runs through one helper, which compares revisions, merges the changed fields, raises the
 * revision by one and stores the result. The individual changes are functions from the old policy
 * to the fields that differ. Evaluating handles stores nothing and leaves the verdicts to
 * Policies.
 */
import { Hono, type Context } from 'hono'
import * as z from 'zod'
import type { ImessageEligibilityAnswer } from '#packages/openapi-client/operations/index.ts'
import { invalid, notFound } from '../http/problem.ts'
import { readBody } from '../http/read-body.ts'
import type { SignedInEnvironment } from '../sign-in/signed-in-environment.ts'
import type { Records } from '../storage/records.ts'
import { findConnection } from './connections.ts'
import { HandleSchema, normalizeHandle } from './handles.ts'
import { ineligible, KNOWN_REVISIONS, organizationPolicy, ownerPolicy, Policies, policyStale } from './policies.ts'
import type { Exclusion, OwnerPolicyRecord } from './text-records.ts'

const POLICY = '/:connectionId/sync_policy'

const EXPECTED = { expected_revision: z.int().nonnegative() }
const ChatChangeSchema = z.strictObject({ ...EXPECTED, handle: HandleSchema })
const ExclusionChangeSchema = z.strictObject({ ...EXPECTED, subject_id: z.string().min(1) })
const EvaluationSchema = z.strictObject({ handles: z.array(HandleSchema).min(1).max(100), ...KNOWN_REVISIONS })

/** The owner's policy, and what it says of given handles. */
export function policyRoutes(records: Records): Hono<SignedInEnvironment> {
  const policyOf = (context: Context<SignedInEnvironment>) => ownerPolicy(records, findConnection(records, context).user_id)

  /** Answers a request for a change with the whole policy. One that was made from an older revision is refused. */
  const change =
    <Body extends object>(schema: z.ZodType<Body>, changed: (policy: OwnerPolicyRecord, body: Body) => Partial<OwnerPolicyRecord>) =>
    async (context: Context<SignedInEnvironment>) => {
      const body = await readBody(context, schema)
      const policy = policyOf(context)
      // Two changes made from revision 4 cannot both pass: the first stores 5, and the second is
      // refused as stale. A dismissal carries no expected revision and skips this test.
      if ('expected_revision' in body && body.expected_revision !== policy.revision) throw policyStale()
      // The revision rises even if the fields come out the same, as when a chat is enabled twice.
      // An active import begun under the older revision must then be resumed before its next
      // batch.
      const next = { ...policy, ...changed(policy, body), revision: policy.revision + 1 }
      return context.json(present(records, records.of('imessage_policy').put(next)))
    }

  const exclude = (subject_type: Exclusion['subject_type'], exists: (id: string) => boolean) =>
    change(ExclusionChangeSchema, ({ exclusions }, { subject_id }) => {
      // Thrown before anything is stored, so the policy and its revision stay as they were.
      if (!exists(subject_id)) throw notFound(`There is no such ${subject_type}`)
      // An earlier entry with this id gives way to the new open one, along with the end it may
      // have had, so the id stands in the list once.
      return { exclusions: [...exclusions.filter((one) => one.subject_id !== subject_id), { subject_type, subject_id, ended_at: null }] }
    })

  // The entry stays in the list with its end, because judging needs that time to keep out live
  // texts from the excluded period. A second removal keeps the first end.
  const stopExcluding = (subjectType: Exclusion['subject_type']) =>
    change(ExclusionChangeSchema, ({ exclusions }, { subject_id }) => ({
      exclusions: exclusions.map((one) =>
        one.subject_type === subjectType && one.subject_id === subject_id ? { ...one, ended_at: one.ended_at ?? now() } : one
      )
    }))

  // Turning it on again while it is on keeps the old start. Turning it off forgets the start, so
  // turning it on later begins at that later moment.
  const setAutoSync = change(z.strictObject({ ...EXPECTED, auto_sync_enabled: z.boolean() }), (policy, { auto_sync_enabled }) => ({
    auto_sync_since: auto_sync_enabled ? (policy.auto_sync_since ?? now()) : null
  }))

  const enableChat = change(ChatChangeSchema, ({ synced_chats, dismissed_chats }, body) => {
    const handle = validHandle(body.handle)
    // A chat that is already on keeps its enabled_at, since a newer one would shut out live texts
    // sent in between. Enabling also takes back a dismissal.
    const isOn = synced_chats.some((chat) => chat.handle === handle)
    return {
      synced_chats: isOn ? synced_chats : [...synced_chats, { handle, enabled_at: now() }],
      dismissed_chats: dismissed_chats.filter((dismissed) => dismissed !== handle)
    }
  })

  const disableChat = change(ChatChangeSchema, ({ synced_chats }, body) => {
    const handle = validHandle(body.handle)
    // Only the chat's own entry goes. With automatic sync on, the handle can still be judged
    // eligible.
    return { synced_chats: synced_chats.filter((chat) => chat.handle !== handle) }
  })

  // The set keeps a handle from being listed twice. Dismissing does not touch synced_chats, and
  // judging a handle does not look at dismissals.
  const dismissChat = change(z.strictObject({ handle: HandleSchema }), ({ dismissed_chats }, { handle }) => ({
    dismissed_chats: [...new Set([...dismissed_chats, validHandle(handle)])]
  }))

  const isContact = (id: string) => records.of('contact').get(id) !== undefined
  // A list of anything but contacts is answered as if it did not exist.
  const isContactList = (id: string) => records.of('domain_object_list').get(id)?.item_type === 'CONTACT'

  return new Hono<SignedInEnvironment>()
    .get(POLICY, (context) => context.json(present(records, policyOf(context))))
    .post(`${POLICY}/_set_auto_sync`, setAutoSync)
    .post(`${POLICY}/chats/_enable`, enableChat)
    .post(`${POLICY}/chats/_disable`, disableChat)
    .post(`${POLICY}/chats/_dismiss`, dismissChat)
    .post(`${POLICY}/contact_exclusions/_add`, exclude('contact', isContact))
    .post(`${POLICY}/contact_exclusions/_remove`, stopExcluding('contact'))
    .post(`${POLICY}/list_exclusions/_add`, exclude('contact_list', isContactList))
    .post(`${POLICY}/list_exclusions/_remove`, stopExcluding('contact_list'))
    .post('/:connectionId/_evaluate_handle_eligibility', async (context) => {
      const body = await readBody(context, EvaluationSchema)
      const policies = new Policies(records, findConnection(records, context))
      // Older revisions are not refused here as they are in a change. Each handle gets the reason
      // policy_stale, and the answer carries the current revisions to ask again with.
      const isCurrent = policies.areAt(body.known_owner_policy_revision, body.known_organization_policy_revision)
      // Results stand in the order of the handles asked for. A handle that cannot be normalised
      // still has its place.
      return context.json({
        results: body.handles
          .map(normalizeHandle)
          .map((handle) => (isCurrent ? policies.judge(handle) : ineligible('policy_stale', handle))),
        ...policies.revisions,
        auto_sync_enabled: policies.owner.auto_sync_since !== null,
        capabilities: { contact_list_membership: policies.areListsKnown ? 'available' : 'unavailable' }
      } satisfies ImessageEligibilityAnswer)
    })
}

/**
 * Shows the client whether automatic sync is on, but not since when.
 */
function present(records: Records, { revision, auto_sync_since, exclusions, synced_chats, dismissed_chats }: OwnerPolicyRecord) {
  return {
    owner_policy: { revision, auto_sync_enabled: auto_sync_since !== null, exclusions },
    organization_policy_revision: organizationPolicy(records).revision,
    synced_chats,
    dismissed_chats
  }
}

/**
 * Handles are stored in normalised form, as judging compares them by strict equality. One that
 * cannot be normalised stops the change before it is stored.
 */
function validHandle(handle: z.output<typeof HandleSchema>): string {
  const normalized = normalizeHandle(handle)
  if (!normalized) throw invalid('handle: is neither an e-mail address nor a phone number')
  return normalized
}

function now(): string {
  // The same form that TimeSchema gives to sent_at, so the times stored here can be compared with
  // it as text.
  return new Date().toISOString()
}
