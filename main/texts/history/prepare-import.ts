import { isSamePerson, rawHandle, isSpelledAlike } from '#shared/texts/handles.ts'
import type { HistoryImportRecord } from '#shared/texts/history-import.ts'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import type { Lease } from '../connection/epoch.ts'
import { findLocalChatForHandle } from '../messages/local-conversations.ts'
import { enableChatWithHistoryMode, isNewOnlyChat } from '../policy/new-only-chats.ts'
import { enableChat, getOwnerSyncPolicy } from '../policy/sync-policy-api.ts'
import { isDefinitiveRefusal } from '../requests/api-errors.ts'
import { HttpHistoryImportSessionClient, type CreateImportArguments } from './history-import-client.ts'
import { wasImportCanceled, type QueuedImport } from './queued-imports.ts'

interface PreparedImport {
  chatId: string
  /** The lease is taken at the last moment. */
  createArgs: Omit<CreateImportArguments, keyof Lease>
}

/** Finds out what to import now that it is an entry's turn. Undefined when there is nothing or it is no longer wanted. */
export async function prepareImport(
  entry: QueuedImport,
  connectionId: string,
  isStillItsTurn: () => boolean
): Promise<PreparedImport | undefined> {
  const { handle, triggerImessageMessageId = null, choice } = entry
  const chat = entry.chatId ? { chatId: entry.chatId, handle: handle.value } : await findLocalChatForHandle(handle.value)
  if (!chat) return undefined
  let policy = await getOwnerSyncPolicy(connectionId)
  // Under automatic sync it comes as it is, and ends with that like any other chat.
  const isSynced = policy.owner_policy.auto_sync_enabled || isTurnedOn(entry, policy)
  if (choice && !isSynced && isStillItsTurn()) policy = await turnOn(entry, policy, connectionId)
  if (!(await isHistoryWanted(entry, policy, connectionId))) return undefined
  return {
    chatId: chat.chatId,
    createArgs: {
      counterpartyHandle: rawHandle(chat.handle),
      trigger: triggerImessageMessageId ? 'automatic' : 'manual',
      triggerImessageMessageId,
      rangeStart: choice?.rangeStart ?? null,
      knownOwnerPolicyRevision: policy.owner_policy.revision,
      knownOrganizationPolicyRevision: policy.organization_policy_revision
    }
  }
}

/** If it may not be turned on, the import is refused as well, and tells that. */
async function turnOn({ handle }: QueuedImport, policy: OwnerSyncPolicy, connectionId: string): Promise<OwnerSyncPolicy> {
  const enable = () => enableChat(connectionId, policy.owner_policy.revision, handle)
  try {
    return await enableChatWithHistoryMode({ mode: 'include_earlier', handle: handle.value, enable })
  } catch (error) {
    if (isDefinitiveRefusal(error)) return policy
    throw error
  }
}

/** The owner may have changed their mind while the import waited. */
async function isHistoryWanted(entry: QueuedImport, policy: OwnerSyncPolicy, connectionId: string): Promise<boolean> {
  if (entry.choice) return true
  const isAutomatic = policy.owner_policy.auto_sync_enabled
  if (isNewOnlyChat(entry.syncHandle, policy.synced_chats)) return false
  if (!entry.triggerImessageMessageId) return isAutomatic || isTurnedOn(entry, policy)
  if (!isAutomatic || wasImportCanceled(entry.syncHandle)) return false
  const imports = await new HttpHistoryImportSessionClient().listHistoryImports(connectionId)
  return !imports.some((record) => settlesHistory(record, entry.syncHandle))
}

function isTurnedOn({ syncHandle }: QueuedImport, { synced_chats: syncedChats }: OwnerSyncPolicy): boolean {
  return syncedChats.some((chat) => isSpelledAlike(chat.handle, syncHandle))
}

/** The whole history is there, or the owner has stopped it from coming by itself. */
function settlesHistory({ status, rangeStart, counterpartyHandle }: HistoryImportRecord, handle: string): boolean {
  const isSettled = (status === 'completed' && rangeStart === null) || status === 'cancelled'
  return isSettled && isSamePerson(counterpartyHandle, handle)
}
