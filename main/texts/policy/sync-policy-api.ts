/*
 * Reads, changes and evaluates the sync policy of a connection's owner through the backend.
 * Requests that answer with a policy share one path, which remembers the newest policy of each
 * connection and passes it to the observer before the caller gets it. Evaluating handles leaves
 * that memory alone, since its answer holds revisions but no policy. Callers can later ask whether
 * the policy they acted on has been overtaken.
 */
import type { ImessageEligibilityAnswer } from '#packages/openapi-client/operations/index.ts'
import type { ImessageHandle } from '#shared/texts/conversations.ts'
import type { OwnerSyncPolicy, SyncExclusion } from '#shared/texts/sync-policy.ts'
import { ImessageSyncPolicyApiError } from '../requests/api-errors.ts'
import { connectionPath } from '../requests/paths.ts'
import { requestJson, type RequestArea } from '../requests/request-json.ts'

/**
 * Shared by all requests below, so they have the same error class and a limit of 15 seconds.
 */
const SYNC_POLICY: RequestArea = {
  category: 'imessage-sync-policy',
  RefusalError: ImessageSyncPolicyApiError,
  hasCodes: true,
  timeoutMs: 15_000
}

/**
 * Taken from the evaluation's answer, so that such an answer can itself serve as the known
 * revisions of the next request.
 */
export type PolicyRevisions = Pick<ImessageEligibilityAnswer, 'owner_policy_revision' | 'organization_policy_revision'>

/** Hears of each policy, and of the one that this process knew before it. */
type PolicyObserver = (policy: OwnerSyncPolicy, before: OwnerSyncPolicy | undefined) => void

/**
 * An entry gives way only to a policy of the same or a higher owner revision, so the remembered
 * revision never goes down.
 */
const newestByConnection = new Map<string, OwnerSyncPolicy>()
let observer: PolicyObserver | undefined

/** The one observer sees each policy before its caller does, except one that a newer answer has overtaken. */
export function observeOwnerSyncSettings(next: PolicyObserver): void {
  // A second call replaces the first observer, and policies that came before are not told again.
  observer = next
}

export function getOwnerSyncPolicy(connectionId: string): Promise<OwnerSyncPolicy> {
  return requestPolicy(connectionId, 'get_sync_policy', 'sync_policy')
}

/** Whether this process has heard of a newer policy since. */
export function isOvertaken(connectionId: string, { owner_policy: { revision } }: OwnerSyncPolicy): boolean {
  // Needs a policy remembered for this connection, which there is once any request here has
  // returned one. An equal revision is not overtaken: with 8 remembered, 7 is and 8 is not.
  return newestByConnection.get(connectionId)!.owner_policy.revision > revision
}

export function setAutoSync(connectionId: string, expectedRevision: number, autoSyncEnabled: boolean): Promise<OwnerSyncPolicy> {
  // The expected revision names the policy on which the caller based the choice.
  const body = { expected_revision: expectedRevision, auto_sync_enabled: autoSyncEnabled }
  return requestPolicy(connectionId, 'set_auto_sync', 'sync_policy/_set_auto_sync', body)
}

/**
 * These run while the module loads, which works because the function declarations further down are
 * hoisted.
 */
export const enableChat = mutateChat('enable')
export const disableChat = mutateChat('disable')

/**
 * Unlike turning a chat on or off, a dismissal names no expected revision.
 */
export function dismissChat(connectionId: string, { kind, value }: ImessageHandle): Promise<OwnerSyncPolicy> {
  return requestPolicy(connectionId, 'dismiss_chat', 'sync_policy/chats/_dismiss', { handle: { kind, value } })
}

export const addContactExclusion = mutateExclusion('add', 'contact')
export const removeContactExclusion = mutateExclusion('remove', 'contact')
export const addListExclusion = mutateExclusion('add', 'contact_list')
export const removeListExclusion = mutateExclusion('remove', 'contact_list')

/** One result a handle, in their order, judged by the policies that the caller knows. The answer names the present ones. */
export function evaluateHandleEligibility(
  connectionId: string,
  handles: ImessageHandle[],
  known: PolicyRevisions
): Promise<ImessageEligibilityAnswer> {
  return requestJson(SYNC_POLICY, {
    operation: 'evaluate_handle_eligibility',
    path: connectionPath(connectionId, '_evaluate_handle_eligibility'),
    body: {
      handles,
      known_owner_policy_revision: known.owner_policy_revision,
      known_organization_policy_revision: known.organization_policy_revision
    },
    retries: 1
  })
}

/**
 * The owner's revision sits inside the owner policy and the organization's beside it; requests
 * need the two side by side.
 */
export function revisionsOf({ owner_policy, organization_policy_revision }: OwnerSyncPolicy): PolicyRevisions {
  return { owner_policy_revision: owner_policy.revision, organization_policy_revision }
}

/**
 * The action makes both names: "enable" gives the operation enable_chat and the path
 * sync_policy/chats/_enable.
 */
function mutateChat(action: 'enable' | 'disable') {
  return (connectionId: string, expectedRevision: number, { kind, value }: ImessageHandle): Promise<OwnerSyncPolicy> =>
    requestPolicy(connectionId, `${action}_chat`, `sync_policy/chats/_${action}`, {
      expected_revision: expectedRevision,
      handle: { kind, value }
    })
}

/**
 * For "add" and "contact" the operation is add_contact_exclusions and the path
 * sync_policy/contact_exclusions/_add; "contact_list" leads to list_exclusions instead.
 */
function mutateExclusion(action: 'add' | 'remove', subjectType: SyncExclusion['subject_type']) {
  const exclusions = subjectType === 'contact' ? 'contact_exclusions' : 'list_exclusions'
  return (connectionId: string, expectedRevision: number, subjectId: string): Promise<OwnerSyncPolicy> =>
    requestPolicy(connectionId, `${action}_${exclusions}`, `sync_policy/${exclusions}/_${action}`, {
      expected_revision: expectedRevision,
      subject_id: subjectId
    })
}

async function requestPolicy(connectionId: string, operation: string, path: string, body?: object): Promise<OwnerSyncPolicy> {
  const policy = await requestJson<OwnerSyncPolicy>(SYNC_POLICY, { operation, path: connectionPath(connectionId, path), body })
  const before = newestByConnection.get(connectionId)
  // Answers may arrive out of order, so a late revision 7 must not replace 8. An equal one does
  // replace it, because the organization's revision is counted apart and may have changed.
  if (!before || policy.owner_policy.revision >= before.owner_policy.revision) {
    // Stored before the observer is called, so that isOvertaken already goes by this policy if the
    // observer asks.
    newestByConnection.set(connectionId, policy)
    observer?.(policy, before)
  }
  // An overtaken policy is still returned to its caller, who can tell by isOvertaken.
  return policy
}
