import type { HistoryMode } from './sync-policy.ts'

/** A handle in normalised form, as Messages has it, and the chat it belongs to. */
export interface PromptHandleEntry {
  handle: string
  rawHandle: string
  chatId: string
}

/** A contact who texts the user and about whom the user has not decided yet. Times are ISO 8601 texts. */
export interface PendingSyncPrompt extends PromptHandleEntry {
  contactId: string
  contactName: string | null
  otherHandles: PromptHandleEntry[]
  firstSeenAt: string
  lastSeenAt: string
  lastNotifiedAt: string | null
}

export interface PromptAnswer {
  handle: string
  answer: 'sync' | 'not_now'
  historyMode: HistoryMode
}
