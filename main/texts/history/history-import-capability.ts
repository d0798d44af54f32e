import type { HistoryImportCapability } from '#shared/texts/history-import.ts'
import { deriveHistoryImportCapability } from '#shared/texts/history-import-capability.ts'
import { getActiveLease, getConnectionSnapshot } from '../connection/connection-state.ts'
import type { Lease } from '../connection/epoch.ts'

export function getHistoryImportCapability(): HistoryImportCapability {
  return deriveHistoryImportCapability(getConnectionSnapshot())
}

/** The lease under which a conversation may be imported now, if it may. */
export function getHistoryImportLease(): Lease | undefined {
  return getHistoryImportCapability().available ? getActiveLease() : undefined
}
