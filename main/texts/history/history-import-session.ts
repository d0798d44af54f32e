import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { HistoryImportSessionState } from '#shared/texts/history-import.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { detach } from '../../core/detach.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { getConnectionSnapshot } from '../connection/connection-state.ts'
import { HttpHistoryImportSessionClient, type CreateImportArguments } from './history-import-client.ts'
import { ImportOrchestrator } from './import-orchestrator.ts'
import { PhotonMessageBatchSource } from './message-batch-source.ts'

interface Session {
  client: HttpHistoryImportSessionClient
  source: PhotonMessageBatchSource
  orchestrator: ImportOrchestrator
  /** Lets go of whoever waits for the import. */
  release: () => void
}

const settledListeners = new Set<(state: HistoryImportSessionState) => void>()
const stoppedListeners = new Set<() => void>()
let latest: Session | undefined

/** Runs the one import of this process, and settles when its run has ended, however that was. */
export function startHistoryImportSession({ createArgs, chatId }: { createArgs: CreateImportArguments; chatId: string }): Promise<void> {
  return new Promise((resolve, reject) => {
    if (isHistoryImportSessionRunning()) throw new Error('A history-import session is already in progress for this process')
    const { connectionId, rangeStart, counterpartyHandle } = createArgs
    const client = new HttpHistoryImportSessionClient()
    const source = new PhotonMessageBatchSource({ chatId, rangeStart, counterpartyHandle: counterpartyHandle.value })
    const orchestrator = new ImportOrchestrator(client, source, {
      onStateChange: (state) => broadcast(session, state),
      getLeaseGeneration: () => (getConnectionSnapshot().connectionId === connectionId ? getConnectionSnapshot().leaseGeneration : null)
    })
    const session: Session = (latest = { client, source, orchestrator, release: resolve })
    orchestrator.start(createArgs).then(resolve, reject)
  })
}

export async function cancelHistoryImportSession(): Promise<void> {
  latest?.source.cancel()
  await latest?.orchestrator.cancel()
}

/** The end of an import stays readable until the next one starts. */
export function getHistoryImportSessionState(): HistoryImportSessionState | null {
  return latest?.orchestrator.getState() ?? null
}

export function isHistoryImportSessionRunning(): boolean {
  return latest !== undefined && !isTerminal(latest.orchestrator.getState())
}

/** Hears of each import that has completed, failed or was cancelled. */
export function onHistoryImportSessionSettled(listener: (state: HistoryImportSessionState) => void): () => void {
  settledListeners.add(listener)
  return () => void settledListeners.delete(listener)
}

/** Hears when an import is left unfinished, to be taken up again. */
export function onHistoryImportSessionStopped(listener: () => void): () => void {
  stoppedListeners.add(listener)
  return () => void stoppedListeners.delete(listener)
}

/**
 * Forgets the import, for when the app or the account is leaving. It sends nothing more, least of all that it is complete: it
 * stays active on the backend, where the next import of its conversation goes on with it.
 */
export async function disposeHistoryImportSession(): Promise<void> {
  if (!latest) return
  const { client, source, release } = latest
  latest = undefined
  client.close()
  release()
  for (const listener of [...stoppedListeners]) listener()
  await source.dispose()
}

/** Stops a running import in the same way while its user stays, who sees it cancelled. */
export function interruptHistoryImportSession(): void {
  const state = getHistoryImportSessionState()
  if (!state || isTerminal(state)) return
  const { importId, accepted, rejected } = { importId: null, accepted: 0, rejected: 0, ...state }
  tellPage({ status: 'cancelled', importId, accepted, rejected })
  detach(disposeHistoryImportSession(), 'stop the history import')
}

function broadcast(session: Session, state: HistoryImportSessionState): void {
  if (session !== latest) return
  tellPage(state)
  if (!isTerminal(state)) return
  detach(session.source.dispose(), "close the history import's reader")
  for (const listener of [...settledListeners]) listener(state)
}

function tellPage(state: HistoryImportSessionState): void {
  sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_HISTORY_IMPORT_PROGRESS, state)
  if (state.status === 'completed' || state.status === 'cancelled')
    sendToPage(getMainWindow(), IPC_CHANNELS.IMESSAGE_CONTACT_MESSAGES_CHANGED, null)
}

function isTerminal({ status }: HistoryImportSessionState): boolean {
  return status === 'completed' || status === 'cancelled' || status === 'failed'
}
