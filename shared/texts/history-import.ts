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
  | HistoryImportEnd

export type HistoryImportEnd =
  | { status: 'completed' | 'cancelled'; importId: string; accepted: number; rejected: number }
  /** Cut off when the backend was out of reach or the lease was lost, so that another attempt may succeed. */
  | { status: 'failed'; importId: string | null; error: string; isCutOff: boolean }

/** What the imports that take turns have come to, since there was last nothing to do. */
export interface HistoryImportTotals {
  /** How many have had their turn. */
  ended: number
  completedChatIds: string[]
  accepted: number
  rejected: number
  /** How many imports brought at least one message. */
  conversations: number
  canceled: boolean
  /** Why the last one failed that did. */
  error: string | null
}

export const NOTHING_IMPORTED: HistoryImportTotals = {
  ended: 0,
  completedChatIds: [],
  accepted: 0,
  rejected: 0,
  conversations: 0,
  canceled: false,
  error: null
}

export interface HistoryImportRun extends HistoryImportTotals {
  /** False while they wait for the connection. */
  isActive: boolean
  /** Whose turn it is or will be, by the handles that Messages has for them. */
  waiting: string[]
}

export type HistoryImportProgress = HistoryImportSessionState & { run: HistoryImportRun }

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
