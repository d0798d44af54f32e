import type { ImessageHandle } from './conversations.ts'

export interface HistoryImportCapability {
  available: boolean
  /** Absent when it is available. */
  reason?:
    | 'not-connected'
    | 'connection-offline'
    | 'connection-not-verified'
    | 'connection-revoked'
    | 'device-key-not-verified'
    | 'sync-consent-missing'
}

export interface HistoryImportStartRequest {
  counterpartyHandle: ImessageHandle
  chatId: string
  /** An ISO 8601 time; null for all messages. */
  rangeStart: string | null
}

export interface HistoryImportQueueRequest {
  handle: ImessageHandle
  /** The normalised handle under which the import waits. */
  syncHandle: string
  chatId: string | null
}

/** The import that this computer is running, or ran last. */
export type HistoryImportSessionState =
  | { status: 'idle' | 'starting' }
  | { status: 'uploading' | 'paused'; importId: string; batchSequence: number; accepted: number; rejected: number }
  | { status: 'cancelling'; importId: string }
  | { status: 'completed'; importId: string; accepted: number; rejected: number }
  // A disconnect may cancel an import before the backend has named it.
  | { status: 'cancelled'; importId: string | null; accepted: number; rejected: number }
  | { status: 'failed'; importId: string | null; error: string }

/** An import as the backend remembers it. Times are ISO 8601 texts. */
export interface HistoryImportRecord {
  id: string
  connectionId: string
  counterpartyHandle: string
  contactId: string | null
  trigger: 'manual' | 'automatic'
  triggerImessageMessageId: string | null
  rangeStart: string | null
  rangeEnd: string | null
  /** "active", "completed" or "cancelled"; any other value is an end without success. */
  status: string
  statusReason: string | null
  ownerPolicyRevision: number
  organizationPolicyRevision: number
  lastBatchSequence: number
  acceptedCount: number
  replayedCount: number
  rejectedCount: number
  lastSourceSentAt: string | null
  createdAt: string
  finishedAt: string | null
}
