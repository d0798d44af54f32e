/*
 * Builds valid records for tests of the text sync from defaults that a test overrides where it
 * matters. The builders agree on the connection id "mac" where they carry one, and on one fixed
 * noon, so results can be compared exactly.
 */
import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import type { ContactMessage, ConversationEligibility, EligibilityReason, EligibleConversation } from '#shared/texts/conversations.ts'
import { NOTHING_IMPORTED, type HistoryImportRecord, type HistoryImportRun } from '#shared/texts/history-import.ts'
import type { PendingSyncPrompt } from '#shared/texts/sync-prompts.ts'

/**
 * A fixed instant in UTC, so that no expectation depends on the clock.
 */
export const NOON = '2026-03-02T12:00:00.000Z'

/** A Mac that syncs, unless told otherwise. */
export function snapshot(changes: Partial<ImessageConnectionSnapshot> = {}): ImessageConnectionSnapshot {
  // The changes are spread last, so a null given on purpose replaces the default. Two calls
  // without changes are equal in content but are separate objects.
  return {
    status: 'online',
    connectionId: 'mac',
    leaseGeneration: 1,
    leaseExpiresAt: NOON,
    lastHeartbeatAt: NOON,
    checkedAt: NOON,
    deviceKeyAlgorithm: 'ES256',
    deviceKeyVerifiedAt: NOON,
    syncEnabled: true,
    sourceVerifiedAt: NOON,
    deviceVerificationFailed: false,
    deviceVerificationFailure: null,
    ...changes
  }
}

export function chat(handle: string, changes: Partial<EligibleConversation> = {}): EligibleConversation {
  return { chatId: `iMessage;-;${handle}`, participantHandle: handle, displayName: null, lastMessageAt: NOON, unreadCount: 0, ...changes }
}

export function verdict(reason: EligibilityReason, changes: Partial<ConversationEligibility> = {}): ConversationEligibility {
  // Eligibility follows from the reason, so the two agree unless the changes say otherwise.
  return { chatId: '', eligible: reason === 'eligible', reason, contactId: 'someone', ...changes }
}

export function pastImport(counterpartyHandle: string, changes: Partial<HistoryImportRecord> = {}): HistoryImportRecord {
  // The handle also serves as id and contact id. Two imports of the same handle need different ids
  // passed in if they are to be told apart.
  return {
    id: counterpartyHandle,
    connectionId: 'mac',
    counterpartyHandle,
    contactId: counterpartyHandle,
    trigger: 'manual',
    triggerImessageMessageId: null,
    rangeStart: null,
    rangeEnd: null,
    status: 'completed',
    statusReason: null,
    ownerPolicyRevision: 1,
    organizationPolicyRevision: 1,
    lastBatchSequence: 1,
    acceptedCount: 1,
    replayedCount: 0,
    rejectedCount: 0,
    lastSourceSentAt: null,
    createdAt: NOON,
    finishedAt: null,
    ...changes
  }
}

/** Nothing is left to import, unless told otherwise. */
export function importRun(changes: Partial<HistoryImportRun> = {}): HistoryImportRun {
  return {
    isActive: false,
    waiting: [],
    ...NOTHING_IMPORTED,
    ...changes
  }
}

/**
 * The minutes count from NOON and may be negative: 5 gives 12:05 and -60 gives 11:00 on that day.
 */
export function message(body: string | null, minutes: number, direction = 'INBOUND'): ContactMessage {
  const sentAt = new Date(Date.parse(NOON) + minutes * 60_000).toISOString()
  // Each call makes a new id, so messages with the same text and time still differ.
  return {
    id: crypto.randomUUID(),
    activityId: '',
    contactId: 'ann',
    direction,
    counterpartyHandle: '+14155550100',
    sentAt,
    body,
    ingestSource: ''
  }
}

export function prompt(contactName: string, handle = `${contactName}@acme.test`): PendingSyncPrompt {
  return {
    contactId: contactName,
    contactName,
    handle,
    rawHandle: handle,
    chatId: chat(handle).chatId,
    otherHandles: [],
    firstSeenAt: NOON,
    lastSeenAt: NOON,
    lastNotifiedAt: null
  }
}
