/*
 * Has conversations judged by the backend in chunks and adds whether their contacts are snoozed.
 * The policy is read once for its revisions, which go along with each chunk; a chunk that meets a
 * newer owner policy is asked again. Chunks run one after another, and one that fails does not
 * spoil the others.
 */
import type { ImessageEligibilityAnswer } from '#packages/openapi-client/operations/index.ts'
import type { ConversationEligibility, ConversationToEvaluate, EligibilityReason, ImessageHandle } from '#shared/texts/conversations.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { currentAccount } from '../account.ts'
import { getConnectionSnapshot } from '../connection/connection-state.ts'
import { isContactSnoozed } from '../prompts/prompt-snoozes.ts'
import { evaluateHandleEligibility, getOwnerSyncPolicy, revisionsOf, type PolicyRevisions } from './sync-policy-api.ts'

/**
 * For example, 250 handles are asked about in chunks of 100, 100 and 50.
 */
const MAX_HANDLES_PER_EVALUATION = 100

type WithHandle = ConversationToEvaluate & { participantHandle: string }

const log = logger.child({ service: 'ImessageHandleEligibility' })

/** Whether each conversation may sync, those without a handle first. Never fails: what could not be asked is "check_failed". */
export async function evaluateConversationEligibility(conversations: ConversationToEvaluate[]): Promise<ConversationEligibility[]> {
  const { connectionId, status } = getConnectionSnapshot()
  // Without a connection even conversations that have no handle are "check_failed", and here the
  // given order is kept.
  if (!connectionId) {
    log.warn('Eligibility check skipped: no connection yet (%s)', status)
    return conversations.map(checkFailed)
  }
  // These move to the front, so callers must match results by chat id and not by position.
  const results = conversations.filter((one) => !hasHandle(one)).map((one) => notAsked(one, 'no-handle'))
  const withHandle = conversations.filter(hasHandle)
  if (withHandle.length === 0) return results

  // Remembered before the first wait. If the account changes meanwhile, the remaining chunks are
  // not sent under the old connection but marked as failed.
  const account = currentAccount()
  // A failed read leaves this undefined, and then each chunk below fails without a request.
  const known = await getOwnerSyncPolicy(connectionId).then(revisionsOf).catch(logFailure)
  for (let start = 0; start < withHandle.length; start += MAX_HANDLES_PER_EVALUATION) {
    const chunk = withHandle.slice(start, start + MAX_HANDLES_PER_EVALUATION)
    const evaluated = known && currentAccount() === account && (await evaluateChunk(connectionId, chunk, known).catch(logFailure))
    results.push(...(evaluated || chunk.map(checkFailed)))
  }
  return results
}

async function evaluateChunk(connectionId: string, chunk: WithHandle[], known: PolicyRevisions): Promise<ConversationEligibility[]> {
  // Results are matched to conversations by position, so this list must keep the order and length
  // of the chunk.
  const handles = chunk.map(({ participantHandle }) => rawHandle(participantHandle))
  const { results, capabilities } = await evaluateByPresentPolicies(connectionId, handles, known)
  return chunk.map((conversation, index) => {
    const result = results[index]
    // An answer shorter than the chunk leaves its last conversations unchecked instead of failing
    // them all.
    if (!result) return checkFailed(conversation)
    // Gives a more exact reason when the policy could not be judged because the membership of
    // contact lists is unavailable.
    const lacksLists = result.reason === 'policy_unavailable' && capabilities.contact_list_membership === 'unavailable'
    return {
      chatId: conversation.chatId,
      eligible: result.eligible,
      reason: lacksLists ? 'excluded_list_unavailable' : (result.reason as EligibilityReason),
      contactId: result.contact_id ?? null,
      normalizedHandle: result.normalized_value ?? null,
      isSnoozed: Boolean(result.contact_id) && isContactSnoozed(result.contact_id!)
    }
  })
}

/** An import turns chats on one after another. A check that one of them has overtaken is made again, by the revisions of its answer. */
async function evaluateByPresentPolicies(
  connectionId: string,
  handles: ImessageHandle[],
  known: PolicyRevisions
): Promise<ImessageEligibilityAnswer> {
  const answer = await evaluateHandleEligibility(connectionId, handles, known)
  // Only the owner's revision counts here. With 7 known and 9 in the answer, the handles are asked
  // about again with 9, and the answer stands once it names nothing newer.
  const isOvertaken = answer.owner_policy_revision > known.owner_policy_revision
  return isOvertaken ? await evaluateByPresentPolicies(connectionId, handles, answer) : answer
}

/**
 * An empty handle counts as none.
 */
function hasHandle(conversation: ConversationToEvaluate): conversation is WithHandle {
  return Boolean(conversation.participantHandle)
}

function checkFailed(conversation: ConversationToEvaluate): ConversationEligibility {
  return notAsked(conversation, 'check_failed')
}

function notAsked({ chatId }: ConversationToEvaluate, reason: EligibilityReason): ConversationEligibility {
  return { chatId, eligible: false, reason, contactId: null }
}

/**
 * Gives undefined, which the caller's fallback takes as a failed chunk.
 */
function logFailure(error: unknown): undefined {
  log.warn('Eligibility check failed: %s', errorName(error))
}
