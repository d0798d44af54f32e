import { useQuery } from '@tanstack/react-query'
import { isSamePerson } from '#shared/texts/handles.ts'
import type { HistoryImportProgress, HistoryImportRecord } from '#shared/texts/history-import.ts'
import { HISTORY_IMPORTS_QUERY_KEY } from '../query-keys.ts'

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

/** An import that has failed here stays "active" at the backend. It is listed as "interrupted", unless it waits for another turn. */
async function listImports(): Promise<HistoryImportRecord[]> {
  const { imessage } = window.desktopBridge
  // An import may start or end while the list is on its way.
  const before = await imessage.getHistoryImportState()
  const imports = await imessage.listHistoryImports()
  const after = await imessage.getHistoryImportState()
  return imports.map((record) =>
    record.status !== 'active' || isUnderWay(record, before) || isUnderWay(record, after) ? record : { ...record, status: 'interrupted' }
  )
}

function isUnderWay({ id, counterpartyHandle }: HistoryImportRecord, progress: HistoryImportProgress | null): boolean {
  if (progress?.status === 'cancelling' && progress.importId === id) return true
  return progress?.run.waiting.some((handle) => isSamePerson(handle, counterpartyHandle)) ?? false
}
