import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { isSamePerson, normalizeImportHandle, isSpelledAlike } from '#shared/texts/handles.ts'
import { NOTHING_IMPORTED, type HistoryImportProgress, type HistoryImportStartRequest } from '#shared/texts/history-import.ts'
import type { OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { detach } from '../../core/detach.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { logger } from '../../core/log/logger.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { AUTH_EVENTS, authEmitter } from '../../core/session/auth-events.ts'
import { onConnectionSnapshotChange } from '../connection/connection-state.ts'
import type { Lease } from '../connection/epoch.ts'
import { getHistoryImportCapability, getHistoryImportLease } from './history-import-capability.ts'
import { cancelHistoryImportSession, getHistoryImportSessionState, runHistoryImportSession } from './history-import-session.ts'
import { addEnd } from './import-totals.ts'
import { prepareImport } from './prepare-import.ts'
import { addImport, cancelImports, isChosen, queuedImports, removeImports, type QueuedImport } from './queued-imports.ts'

const DRAIN_RETRY_DELAYS_MS = [5000, 15_000, 60_000]

/** The head of the queue, at a moment when it may be imported. */
interface Turn {
  run: Run
  entry: QueuedImport
  lease: Lease
}

/** How the signed-in account's queue is worked off. Whatever still hangs when the account leaves holds up nothing of the next one. */
class Run {
  isDraining = false
  retryTimer: NodeJS.Timeout | undefined
  retryAttempt = 0
  /** What the imports have come to since the queue was last empty. */
  totals = NOTHING_IMPORTED
}

class ImportCutOffError extends Error {
  override name = 'ImportCutOffError'
}

const log = logger.child({ service: 'ImessageHistoryImportQueue' })
let run = new Run()

/** Has a conversation's history imported when its turn comes. Unless the user chose it, it is stored before this returns. */
export function enqueueHistoryImport(entry: QueuedImport): void {
  if (!run.isDraining && queuedImports().length === 0) run.totals = NOTHING_IMPORTED
  addImport(entry)
  if (run.isDraining) tellProgress()
  else drainHistoryImportQueue()
}

/** Imports a conversation that the user chose. Settles when its import has ended or was taken back. */
export async function importChosenConversation(request: HistoryImportStartRequest): Promise<void> {
  const { counterpartyHandle: handle, chatId, rangeStart } = request
  const { available, reason = 'unknown' } = getHistoryImportCapability()
  if (!available) throw new Error(`History import is not available (${reason})`)
  if (!getHistoryImportLease()) {
    throw new Error('History import is not available (no active connection, lease, or session)')
  }
  const syncHandle = normalizeImportHandle(handle.value)
  await new Promise<void>((onOver) => enqueueHistoryImport({ handle, syncHandle, chatId, choice: { rangeStart, onOver } }))
}

/**
 * Ends the import that is on, and takes back those that wait with it. Chats that were turned on with their earlier messages keep
 * them when the user cancels what was chosen: nothing else would bring them.
 */
export async function cancelHistoryImports(): Promise<void> {
  const [current] = queuedImports()
  cancelImports(({ choice }) => !choice === !current?.choice)
  run.totals = { ...run.totals, canceled: true }
  // Between two attempts nothing has its turn. What is asked for now has to wait for the backend all the same.
  if (!run.isDraining) return detach(drain(cancelHistoryImportSession), 'cancel the history import')
  tellProgress()
  await cancelHistoryImportSession()
}

/** Takes back the imports that the user no longer wants. The backend ends one that is on when its chat is no longer synced. */
function withdrawHistoryImports(isMeant: (entry: QueuedImport) => boolean): void {
  if (removeImports(isMeant)) tellProgress()
}

/** Once this Mac is disconnected, a later connect must not upload what was chosen before it. */
export function withdrawChosenHistoryImports(): void {
  withdrawHistoryImports(isChosen)
}

/** For when the user has decided against a person's earlier messages, whatever was chosen before and is on its way. */
export function withdrawHistoryImportsOf(handle: string): void {
  withdrawHistoryImports(({ syncHandle }) => isSamePerson(syncHandle, handle))
  detach(cancelHistoryImportSession(handle), 'cancel an import that is no longer wanted')
}

/** An "off" holds for all that was chosen before it, also one that was said elsewhere. */
export function withdrawImportsTurnedOff(policy: OwnerSyncPolicy, before: OwnerSyncPolicy): void {
  const synced = policy.synced_chats.map((chat) => chat.handle)
  const isOn = new Set(synced)
  for (const { handle } of before.synced_chats) if (!isOn.has(handle)) withdrawHistoryImportsOf(handle)
  if (before.owner_policy.auto_sync_enabled && !policy.owner_policy.auto_sync_enabled) {
    withdrawHistoryImports(({ syncHandle }) => !synced.some((handle) => isSamePerson(handle, syncHandle)))
  }
}

/** Null while there was nothing to import. */
export function getHistoryImportProgress(): HistoryImportProgress | null {
  const progress = describeProgress()
  return progress.status === 'idle' && progress.run.waiting.length === 0 ? null : progress
}

/** Gives the imports their turns, one after another, for as long as they may run. */
export function drainHistoryImportQueue(): void {
  if (run.isDraining) return
  if (nextTurn()) detach(drain(), 'work off the history import queue')
  else run.retryAttempt = 0
}

export function wireHistoryImportQueue(): void {
  onConnectionSnapshotChange(({ status }) => {
    // This Mac was disconnected from elsewhere.
    if (status === 'revoked') withdrawChosenHistoryImports()
    // An attempt waits for the connection to come back, and no longer. A backend that refuses only imports is given its time.
    if (!getHistoryImportLease()) {
      clearTimeout(run.retryTimer)
      run.retryTimer = undefined
    }
    if (!run.retryTimer) drainHistoryImportQueue()
  })
  for (const event of Object.values(AUTH_EVENTS)) {
    authEmitter.on(event, () => {
      run = new Run()
      withdrawChosenHistoryImports()
    })
  }
}

async function drain(start?: () => Promise<void>): Promise<void> {
  const mine = run
  mine.isDraining = true
  try {
    await start?.()
    for (let turn = nextTurn(); turn?.run === mine; turn = nextTurn()) await take(turn)
    mine.retryAttempt = 0
  } catch (error) {
    log.warn('History import queue paused: %s', errorName(error))
    if (run === mine) scheduleRetry()
  }
  mine.isDraining = false
  tellProgress()
}

function nextTurn(): Turn | undefined {
  const [entry] = queuedImports()
  const lease = getHistoryImportLease()
  return entry && lease ? { run, entry, lease } : undefined
}

/** Fails when the entry has to have another turn later. */
async function take({ run: mine, entry, lease: { connectionId } }: Turn): Promise<void> {
  const isOfSameHandle = ({ syncHandle }: QueuedImport) => isSpelledAlike(syncHandle, entry.syncHandle)
  const isSame = (other: QueuedImport) => other.choice === entry.choice && isOfSameHandle(other)
  // A cancel, a lost lease or a change of account may come at any time.
  const leaseOfSameTurn = () => {
    const turn = nextTurn()
    return turn?.run === mine && isSame(turn.entry) ? turn.lease : undefined
  }
  tellProgress()
  const prepared = await prepareImport(entry, connectionId, () => leaseOfSameTurn() !== undefined)
  const lease = leaseOfSameTurn()
  if (!lease) return
  if (!prepared) return void removeImports(isSame)

  const { chatId, createArgs } = prepared
  const end = await runHistoryImportSession({ createArgs: { ...createArgs, ...lease }, chatId, onProgress: tellProgress })
  if (end?.status !== 'failed') sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_CONTACT_MESSAGES_CHANGED, null)
  if (!end) return
  const mayTryAgain = queuedImports().some(isSame) && run.retryAttempt < DRAIN_RETRY_DELAYS_MS.length
  if (end.status === 'failed' && end.isCutOff && mayTryAgain) throw new ImportCutOffError()
  // The conversation may have been asked for twice. Another conversation with the same person still has its turn.
  removeImports((other) => isOfSameHandle(other) && (other.chatId ?? chatId) === chatId)
  run.totals = addEnd(run.totals, chatId, end)
  run.retryAttempt = 0
}

function scheduleRetry(): void {
  if (run.retryTimer) return
  const delay = DRAIN_RETRY_DELAYS_MS[run.retryAttempt++]
  if (delay === undefined) return void (run.retryAttempt = 0)
  run.retryTimer = setTimeout(() => {
    run.retryTimer = undefined
    drainHistoryImportQueue()
  }, delay).unref()
}

function describeProgress(): HistoryImportProgress {
  // A chosen conversation may also wait as a chat that was turned on.
  const conversations = new Map(queuedImports().map(({ chatId, handle }) => [chatId ?? handle.value, handle.value]))
  const waiting = [...conversations.values()]
  return { ...(getHistoryImportSessionState() ?? { status: 'idle' }), run: { ...run.totals, isActive: run.isDraining, waiting } }
}

function tellProgress(): void {
  sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_HISTORY_IMPORT_PROGRESS, describeProgress())
}
