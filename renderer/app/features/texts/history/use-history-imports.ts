import { useQuery } from '@tanstack/react-query'
import type { HistoryImportRecord, HistoryImportSessionState } from '#shared/texts/history-import.ts'
import { HISTORY_IMPORTS_QUERY_KEY } from '../query-keys.ts'
import { runningImportState } from './import-status.ts'

const HISTORY_IMPORTS_POLL_INTERVAL_MS = 5_000

/** The imports of this Mac's connection. */
export function useHistoryImports({ enabled }: { enabled: boolean }) {
  return useQuery({
    queryKey: HISTORY_IMPORTS_QUERY_KEY,
    queryFn: listImports,
    enabled,
    staleTime: 0,
    refetchOnWindowFocus: false,
    refetchInterval: ({ state }) => (state.data?.some(({ status }) => status === 'active') ? HISTORY_IMPORTS_POLL_INTERVAL_MS : false)
  })
}

/** An import that failed here, or was cut off by a quit, stays "active" at the backend. It is listed as "interrupted". */
async function listImports(): Promise<HistoryImportRecord[]> {
  const { imessage } = window.desktopBridge
  // One may start or end while the list is on its way.
  const before = await imessage.getHistoryImportState()
  const imports = await imessage.listHistoryImports()
  const after = await imessage.getHistoryImportState()
  return imports.map((record) =>
    record.status !== 'active' || mayRun(record, before) || mayRun(record, after) ? record : { ...record, status: 'interrupted' }
  )
}

function mayRun({ id }: HistoryImportRecord, state: HistoryImportSessionState | null): boolean {
  const running = runningImportState(state)
  // One that is starting has no id yet.
  return running !== null && (!('importId' in running) || running.importId === id)
}
