/*
 * Turns a connection snapshot into a yes, or a no with a single reason. The checks build on each
 * other, so `sync-consent-missing` also tells that the connection is online and its device key
 * verified.
 */
import type { ImessageConnectionSnapshot, ImessageConnectionStatus } from './connection.ts'
import type { HistoryImportCapability } from './history-import.ts'

/**
 * Statuses without an entry, such as `error` and `disconnected`, come out as `not-connected`.
 */
const REASON_BY_STATUS: Partial<Record<ImessageConnectionStatus, HistoryImportCapability['reason']>> = {
  offline: 'connection-offline',
  connecting: 'connection-offline',
  unverified: 'connection-not-verified',
  revoked: 'connection-revoked',
  conflict: 'connection-revoked'
}

/** Whether a history import may run on this connection, and else the first thing that is missing. */
export function deriveHistoryImportCapability(snapshot: ImessageConnectionSnapshot | null | undefined): HistoryImportCapability {
  // Without a connection id the status no longer counts, even if it is `online`.
  if (!snapshot?.connectionId) return { available: false, reason: 'not-connected' }
  if (snapshot.status !== 'online') return { available: false, reason: REASON_BY_STATUS[snapshot.status] ?? 'not-connected' }
  if (!snapshot.deviceKeyVerifiedAt) return { available: false, reason: 'device-key-not-verified' }
  if (!snapshot.syncEnabled) return { available: false, reason: 'sync-consent-missing' }
  return { available: true }
}
