import { isSameHandle, rawHandle } from '#shared/texts/handles.ts'
import type { HistoryImportRecord } from '#shared/texts/history-import.ts'
import type { PromptHandleEntry } from '#shared/texts/sync-prompts.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { HttpHistoryImportSessionClient, type CreateImportArguments } from '../history/history-import-client.ts'
import { isHistoryImportSessionRunning, startHistoryImportSession } from '../history/history-import-session.ts'
import { isNewOnlyChat } from '../policy/new-only-chats.ts'
import { getOwnerSyncPolicy } from '../policy/sync-policy-api.ts'
import type { MessageResult } from '../requests/wire-message.ts'
import { getLiveIngestLease } from './live-ingest-lease.ts'
import { log } from './live-ingest-log.ts'

interface Backfill extends PromptHandleEntry {
  triggerImessageMessageId: string
}

const automaticBackfillTriggered = new Set<string>()
/** One import runs at a time; these have their turn in this order. */
const waiting: Backfill[] = []
let isStarting = false

/** Under automatic sync a contact's first new message brings the earlier ones after it. Nobody waits for that. */
export function maybeStartAutomaticBackfill(chat: PromptHandleEntry, contactId: string, results: MessageResult[]): void {
  const messageId = results.find(({ outcome, imessageMessageId }) => outcome === 'accepted' && imessageMessageId)?.imessageMessageId
  if (!messageId || automaticBackfillTriggered.has(contactId)) return
  automaticBackfillTriggered.add(contactId)
  waiting.push({ ...chat, triggerImessageMessageId: messageId })
  startWaitingBackfill()
}

/** A backfill about which the backend could not be asked keeps its place for the next call. */
export function startWaitingBackfill(): void {
  if (isStarting || waiting.length === 0) return
  isStarting = true
  startNext()
    .finally(() => (isStarting = false))
    .catch(logFailure)
}

export function clearAutomaticBackfills(): void {
  automaticBackfillTriggered.clear()
  waiting.length = 0
}

async function startNext(): Promise<void> {
  const leaseToStartWith = () => (isHistoryImportSessionRunning() ? undefined : getLiveIngestLease())
  for (;;) {
    const [backfill] = waiting
    const connectionId = leaseToStartWith()?.connectionId
    if (!backfill || !connectionId) return
    const imports = await new HttpHistoryImportSessionClient().listHistoryImports(connectionId)
    // Read last: the owner may have changed their mind while this one waited.
    const policy = await getOwnerSyncPolicy(connectionId)
    const lease = leaseToStartWith()
    if (!lease || waiting[0] !== backfill) return
    waiting.shift()
    const isAllowed = policy.owner_policy.auto_sync_enabled && !isNewOnlyChat(backfill.handle, policy.synced_chats)
    if (!isAllowed || imports.some((record) => settlesHistory(record, backfill.handle))) continue

    const createArgs: CreateImportArguments = {
      ...lease,
      counterpartyHandle: rawHandle(backfill.rawHandle),
      trigger: 'automatic',
      triggerImessageMessageId: backfill.triggerImessageMessageId,
      rangeStart: null,
      knownOwnerPolicyRevision: policy.owner_policy.revision,
      knownOrganizationPolicyRevision: policy.organization_policy_revision
    }
    startHistoryImportSession({ createArgs, chatId: backfill.chatId }).catch(logFailure)
  }
}

/** The whole history is there, or the owner has stopped it from coming by itself. */
function settlesHistory({ status, trigger, rangeStart, counterpartyHandle }: HistoryImportRecord, handle: string): boolean {
  const isSettled = (status === 'completed' && rangeStart === null) || (status === 'cancelled' && trigger === 'automatic')
  return isSettled && isSameHandle(counterpartyHandle, handle)
}

function logFailure(error: unknown): void {
  log.warn('Automatic history backfill failed to start: %s', errorName(error))
}
