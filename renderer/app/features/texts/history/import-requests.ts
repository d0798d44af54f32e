/*
 * Turns conversations into the requests that start or queue an import, and wraps the call that
 * cancels one. The builders take only reachable conversations, so callers have to narrow with the
 * guard first.
 */
import { useMutation } from '@tanstack/react-query'
import type { EligibleConversation } from '#shared/texts/conversations.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import type { HistoryImportQueueRequest, HistoryImportStartRequest } from '#shared/texts/history-import.ts'

/** A conversation whose other person is known, without which nothing of it can be imported. */
export type ReachableConversation = EligibleConversation & { participantHandle: string }

export function isReachable(conversation: EligibleConversation): conversation is ReachableConversation {
  // An empty handle counts as missing, just like null.
  return Boolean(conversation.participantHandle)
}

export function buildHistoryImportStartRequest({ participantHandle, chatId }: ReachableConversation): HistoryImportStartRequest {
  return { counterpartyHandle: rawHandle(participantHandle), chatId, rangeStart: null }
}

export function buildHistoryImportQueueRequest(
  { participantHandle, chatId }: ReachableConversation,
  syncHandle: string | null
): HistoryImportQueueRequest {
  // Without a sync handle of its own, the chat falls back on the participant handle as it stands,
  // not on its raw form.
  return { handle: rawHandle(participantHandle), syncHandle: syncHandle ?? participantHandle, chatId }
}

export function useCancelHistoryImport() {
  return useMutation({ mutationFn: () => window.desktopBridge.imessage.cancelHistoryImport() })
}
