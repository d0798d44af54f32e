import { isSamePerson } from '#shared/texts/handles.ts'
import type { HistoryImportEnd, HistoryImportSessionState } from '#shared/texts/history-import.ts'
import { detach } from '../../core/detach.ts'
import { getConnectionSnapshot } from '../connection/connection-state.ts'
import { HttpHistoryImportSessionClient, type CreateImportArguments } from './history-import-client.ts'
import { ImportOrchestrator } from './import-orchestrator.ts'
import { PhotonMessageBatchSource } from './message-batch-source.ts'

interface Session {
  handle: string
  source: PhotonMessageBatchSource
  orchestrator: ImportOrchestrator
  /** Leaves the import unfinished: its requests fail, and nobody hears of it any more. */
  disposal: AbortController
}

export interface SessionStart {
  createArgs: CreateImportArguments
  chatId: string
  /** Hears of each state but the end. */
  onProgress: () => void
}

let latest: Session | undefined

/** Runs the one import of this process. Answers how it has ended, or nothing if it was left unfinished. */
export function runHistoryImportSession({ createArgs, chatId, onProgress }: SessionStart): Promise<HistoryImportEnd | undefined> {
  return new Promise((resolve) => {
    if (isHistoryImportSessionRunning()) throw new Error('A history-import session is already in progress for this process')
    const { connectionId, rangeStart, counterpartyHandle } = createArgs
    const disposal = new AbortController()
    const { signal } = disposal
    signal.addEventListener('abort', () => resolve(undefined))
    const source = new PhotonMessageBatchSource({ chatId, rangeStart, counterpartyHandle: counterpartyHandle.value })
    const orchestrator = new ImportOrchestrator(new HttpHistoryImportSessionClient(signal), source, {
      onStateChange(state) {
        if (signal.aborted) return
        if (!isEnd(state)) return onProgress()
        detach(source.dispose(), "close the history import's reader")
        resolve(state)
      },
      getLeaseGeneration: () => (getConnectionSnapshot().connectionId === connectionId ? getConnectionSnapshot().leaseGeneration : null)
    })
    latest = { handle: counterpartyHandle.value, source, orchestrator, disposal }
    detach(orchestrator.start(createArgs), 'import a conversation')
  })
}

/** With a handle, only if it is that person's. */
export async function cancelHistoryImportSession(handle?: string): Promise<void> {
  if (handle && latest && !isSamePerson(latest.handle, handle)) return
  latest?.source.cancel()
  await latest?.orchestrator.cancel()
}

/** The end of an import stays readable until the next one starts. */
export function getHistoryImportSessionState(): HistoryImportSessionState | null {
  return latest?.orchestrator.getState() ?? null
}

/**
 * Forgets the import, for when the app, the account or the connection is leaving. It sends nothing more, least of all that it is
 * complete: it stays active on the backend, where the next import of its conversation goes on with it.
 */
export async function disposeHistoryImportSession(): Promise<void> {
  if (!latest) return
  const { source, disposal } = latest
  latest = undefined
  disposal.abort()
  await source.dispose()
}

function isHistoryImportSessionRunning(): boolean {
  return latest !== undefined && !isEnd(latest.orchestrator.getState())
}

function isEnd(state: HistoryImportSessionState): state is HistoryImportEnd {
  return state.status === 'completed' || state.status === 'cancelled' || state.status === 'failed'
}
