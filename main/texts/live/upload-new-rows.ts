/*
 * Sends new rows of one chat to the backend as far as the owner's sync policy lets them go. An
 * attempt reads the policy, has the handle judged by that policy's revisions, and then uploads the
 * rows, drops them, or records a prompt for a contact who is not synced. No rows are kept here:
 * after "retry" the caller must hand the same rows in again. The stop flag is read again after
 * awaited steps, because the account may leave while they run.
 */
import type { LocalMessage } from '#native/messages/messages-reader.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { handleFromChatId, normalizeImportHandle, rawHandle, isSpelledAlike } from '#shared/texts/handles.ts'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import type { PromptHandleEntry } from '#shared/texts/sync-prompts.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import type { Lease } from '../connection/epoch.ts'
import { getNewOnlyCutoff } from '../policy/new-only-chats.ts'
import { evaluateHandleEligibility, getOwnerSyncPolicy, isOvertaken, revisionsOf } from '../policy/sync-policy-api.ts'
import { isInCall } from '../prompts/call-in-progress.ts'
import { listPendingPrompts, recordPendingPrompt } from '../prompts/pending-prompts.ts'
import { isContactSnoozed } from '../prompts/prompt-snoozes.ts'
import { isDefinitiveRefusal, isRefusedWith } from '../requests/api-errors.ts'
import { toSourceMessage } from '../requests/wire-message.ts'
import { maybeStartAutomaticBackfill } from './automatic-backfill.ts'
import { getContactDisplayName, ingestLiveMessages } from './live-ingest-api.ts'
import { log } from './live-ingest-log.ts'

/**
 * A second attempt follows only a conflict, and it begins with a fresh read of the policy. Other
 * failures leave the loop at once and wait for the next tick.
 */
const UPLOAD_ATTEMPTS = 2

/** One pass over the chats. */
export interface Tick {
  lease: Lease
  /** True once its account has left or may no longer send. */
  isStopped: () => boolean
  /** The contacts whose earlier messages have been asked for since the account signed in. */
  automaticBackfillTriggered: Set<string>
}

/** "done": the rows are sent, or are not to be. "retry": they come again with the next tick. */
type Outcome = 'done' | 'retry'

/** Sends rows of one chat, given oldest first, as far as the owner allows; for a contact who is not synced it asks instead. */
export async function uploadNewRows(tick: Tick, chatId: string, rows: LocalMessage[]): Promise<Outcome> {
  // The latest row that has a handle decides, and the chat id serves when none has one.
  const handle = rows.findLast((row) => row.handle)?.handle ?? handleFromChatId(chatId)
  if (!handle) return 'done'
  for (let attempt = 1; attempt <= UPLOAD_ATTEMPTS && !tick.isStopped(); attempt++) {
    const outcome = await attemptUpload(tick, { chatId, handle, rows, attempt })
    if (outcome !== 'conflict') return outcome
  }
  return 'retry'
}

async function attemptUpload(
  tick: Tick,
  { chatId, handle, rows, attempt }: { chatId: string; handle: string; rows: LocalMessage[]; attempt: number }
): Promise<Outcome | 'conflict'> {
  const { connectionId } = tick.lease
  const policy = await getOwnerSyncPolicy(connectionId).catch(warn('Live-ingest policy read failed: %s'))
  if (!policy || tick.isStopped()) return 'retry'
  const eligibility = await evaluateHandleEligibility(connectionId, [rawHandle(handle)], revisionsOf(policy)).catch(
    warn('Live-ingest eligibility check failed: %s')
  )
  // One handle was asked about, so its verdict is the first result.
  const result = eligibility?.results[0]
  if (!eligibility || !result || tick.isStopped()) return 'retry'

  const { contact_id: contactId, reason } = result
  const chat = { handle: result.normalized_value ?? normalizeImportHandle(handle), rawHandle: handle, chatId }
  if (reason === 'not_synced' && contactId) {
    // A chat that the owner has dismissed is not asked about again, and its rows count as dealt
    // with.
    const isDismissed = policy.dismissed_chats.some((dismissed) => isSpelledAlike(dismissed, chat.handle))
    // Rows come oldest first, so the last one tells when the contact was last seen. There must be
    // at least one row.
    return isDismissed ? 'done' : await recordPromptForChat(tick, policy, chat, contactId, rows.at(-1)!.createdAt)
  }
  // A refusal is final unless the policy itself could not be judged. Only then is it worth keeping
  // the rows.
  if (!result.eligible || !contactId) return isUndecided(reason) ? 'retry' : 'done'

  const cutoff = getNewOnlyCutoff(chat.handle, policy.synced_chats)
  // Both limits are earliest times, and a row must meet each one that is set. With limits of 10:00
  // and 12:00, a row of 11:00 stays behind and one of exactly 12:00 goes.
  const limits = [result.live_eligible_from && new Date(result.live_eligible_from), cutoff]
  const allowed = rows.filter(({ createdAt }) => limits.every((limit) => !limit || createdAt >= limit))
  if (allowed.length === 0) return 'done'

  try {
    const messages = allowed.map((row) => toSourceMessage(row, handle))
    const results = await ingestLiveMessages(tick.lease, eligibility, messages)
    sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_CONTACT_MESSAGES_CHANGED, contactId)
    // A cutoff means that the earlier messages of this chat are to stay on this Mac, so they must
    // not be backfilled.
    if (eligibility.auto_sync_enabled && !cutoff) maybeStartAutomaticBackfill(tick.automaticBackfillTriggered, chat, contactId, results)
    // One undecided row is enough to make the whole set come again, including rows that were
    // accepted.
    return results.some(({ eligibilityReason }) => isUndecided(eligibilityReason)) ? 'retry' : 'done'
  } catch (error) {
    log.warn('Live-ingest upload failed (attempt %d): %s', attempt, errorName(error))
    // Tested before the definitive refusals, so that a 409 leads to another attempt whatever the
    // next check would say of it.
    if (isRefusedWith(error, 409)) return 'conflict'
    return isDefinitiveRefusal(error) ? 'done' : 'retry'
  }
}

async function recordPromptForChat(
  tick: Tick,
  policy: OwnerSyncPolicy,
  chat: PromptHandleEntry,
  contactId: string,
  lastSeenAt: Date
): Promise<Outcome> {
  // This comes before the call check: the rows of a snoozed contact are dropped even during a
  // call, while those of others wait for its end.
  if (isContactSnoozed(contactId)) return 'done'
  // The customer may be looking at the same screen.
  if (isInCall()) return 'retry'
  // A prompt that is already pending for this handle has the name, which saves a lookup.
  const contactName =
    listPendingPrompts().find(({ handle }) => handle === chat.handle)?.contactName ?? (await getContactDisplayName(contactId))
  // What was asked about may have been decided meanwhile.
  if (tick.isStopped() || isOvertaken(tick.lease.connectionId, policy)) return 'retry'
  recordPendingPrompt({ ...chat, contactId, contactName, lastSeenAt: lastSeenAt.toISOString() })
  return 'done'
}

/**
 * A missing reason is not undecided, so a refusal without one counts as final.
 */
function isUndecided(reason: string | null): boolean {
  return reason === 'policy_unavailable' || reason === 'policy_stale'
}

/**
 * The handler gives undefined, so a failed request and an empty answer can be caught by the same
 * test after it. The line needs a %s for the error's name.
 */
function warn(line: string): (error: unknown) => undefined {
  return (error) => {
    log.warn(line, errorName(error))
  }
}
