import { deriveHistoryImportCapability } from '#shared/texts/history-import-capability.ts'
import type { HistoryImportCapability } from '#shared/texts/history-import.ts'
import { useConnectionStatus } from '../connection/use-connection-status.ts'

/** Whether an import could start now; not known before the connection is. */
export function useHistoryImportCapability(): { data: HistoryImportCapability | undefined } {
  const { data: snapshot, isPending } = useConnectionStatus()
  return { data: isPending ? undefined : deriveHistoryImportCapability(snapshot) }
}
