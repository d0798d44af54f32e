import { rawHandle, sameHandle } from '#shared/texts/handles.ts'
import type { HistoryImportQueueRequest } from '#shared/texts/history-import.ts'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import { detach } from '../../core/detach.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { accountList, currentAccount } from '../account.ts'
import { getActiveLease, onConnectionSnapshotChange, type Lease } from '../connection/connection-state.ts'
import { findLocalChatForHandle } from '../messages/local-conversations.ts'
import { isNewOnlyChat } from '../policy/new-only-chats.ts'
import { getOwnerSyncPolicy } from '../policy/sync-policy-api.ts'
import {
  isHistoryImportSessionRunning,
  onHistoryImportSessionSettled,
  onHistoryImportSessionStopped,
  startHistoryImportSession
} from './history-import-session.ts'
import { getHistoryImportCapability, manualImportArguments } from './manual-import.ts'

const DRAIN_RETRY_DELAYS_MS = [5000, 15_000, 60_000]

const log = logger.child({ service: 'ImessageHistoryImportQueue' })
/** An entry stays until its import has settled, so one that a quit cut short is at the head again. */
const queue = accountList<HistoryImportQueueRequest>('imessage.history_import_queue')
let inFlight: { account: string; syncHandle: string } | undefined
let draining: Promise<void> | undefined
let retryTimer: NodeJS.Timeout | undefined
let retryAttempt = 0

/** Has a chat's history imported as soon as that is possible. The entry is stored before this returns. */
export async function enqueueHistoryImport({ handle, syncHandle, chatId }: HistoryImportQueueRequest): Promise<void> {
  if (!currentAccount()) return
  const entries = queue.read()
  if (!entries.some((entry) => sameHandle(entry.syncHandle, syncHandle))) queue.write([...entries, { handle, syncHandle, chatId }])
  await drainHistoryImportQueue()
}

/** Starts the next import if it may. Never fails; callers at the same time share one drain. */
export function drainHistoryImportQueue(): Promise<void> {
  return (draining ??= drain().finally(() => (draining = undefined)))
}

export function wireHistoryImportQueue(): void {
  onHistoryImportSessionSettled(() => {
    if (inFlight) removeEntry(inFlight.account, inFlight.syncHandle)
    inFlight = undefined
    drainSoon()
  })
  onHistoryImportSessionStopped(() => (inFlight = undefined))
  onConnectionSnapshotChange(() => {
    if (getHistoryImportCapability().available) drainSoon()
  })
}

function drainSoon(): void {
  detach(drainHistoryImportQueue(), 'drain the history import queue')
}

async function drain(): Promise<void> {
  try {
    while ((await step()) === 'go on');
    retryAttempt = 0
  } catch (error) {
    log.warn('History import queue paused: %s', errorName(error))
    scheduleRetry()
  }
}

async function step(): Promise<'go on' | 'stop'> {
  const account = currentAccount()
  const [entry] = queue.read()
  const connectionId = leaseToStartWith(account)?.connectionId
  if (!account || !entry || !connectionId) return 'stop'
  const { syncHandle } = entry

  const chat = entry.chatId ? { chatId: entry.chatId, handle: entry.handle.value } : await findLocalChatForHandle(entry.handle.value)
  if (chat && !leaseToStartWith(account)) return 'stop'
  const policy = chat && (await getOwnerSyncPolicy(connectionId))
  if (!policy || !allowsHistory(policy, syncHandle)) {
    removeEntry(account, syncHandle)
    return 'go on'
  }

  const lease = leaseToStartWith(account)
  if (!lease) return 'stop'
  inFlight = { account, syncHandle }
  const createArgs = manualImportArguments({ counterpartyHandle: rawHandle(chat.handle), rangeStart: null }, lease, policy)
  startHistoryImportSession({ createArgs, chatId: chat.chatId }).catch((error: unknown) => {
    inFlight = undefined
    log.warn('Queued history import did not start: %s', errorName(error))
  })
  return 'stop'
}

/** Undefined while no import of this account's queue may start. */
function leaseToStartWith(account: string | undefined): Lease | undefined {
  const isFree = !inFlight && !isHistoryImportSessionRunning()
  return isFree && account === currentAccount() && getHistoryImportCapability().available ? getActiveLease() : undefined
}

function allowsHistory({ owner_policy: owner, synced_chats: syncedChats }: OwnerSyncPolicy, syncHandle: string): boolean {
  const isOn = owner.auto_sync_enabled || syncedChats.some((chat) => sameHandle(chat.handle, syncHandle))
  return isOn && !isNewOnlyChat(syncHandle, syncedChats)
}

function scheduleRetry(): void {
  if (retryTimer) return
  const delay = DRAIN_RETRY_DELAYS_MS[retryAttempt++]
  if (delay === undefined) return void (retryAttempt = 0)
  retryTimer = setTimeout(() => {
    retryTimer = undefined
    drainSoon()
  }, delay).unref()
}

function removeEntry(account: string, syncHandle: string): void {
  const rest = queue.read(account).filter((entry) => !sameHandle(entry.syncHandle, syncHandle))
  queue.write(rest, account)
}
