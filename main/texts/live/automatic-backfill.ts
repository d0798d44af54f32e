import { rawHandle } from '#shared/texts/handles.ts'
import type { PromptHandleEntry } from '#shared/texts/sync-prompts.ts'
import { enqueueHistoryImport } from '../history/history-import-queue.ts'
import type { MessageResult } from '../requests/wire-message.ts'

const automaticBackfillTriggered = new Set<string>()

/** Under automatic sync a contact's first new message brings the earlier ones after it. */
export function maybeStartAutomaticBackfill(chat: PromptHandleEntry, contactId: string, results: MessageResult[]): void {
  const messageId = results.find(({ outcome, imessageMessageId }) => outcome === 'accepted' && imessageMessageId)?.imessageMessageId
  if (!messageId || automaticBackfillTriggered.has(contactId)) return
  automaticBackfillTriggered.add(contactId)
  enqueueHistoryImport({
    handle: rawHandle(chat.rawHandle),
    syncHandle: chat.handle,
    chatId: chat.chatId,
    triggerImessageMessageId: messageId
  })
}

export function clearAutomaticBackfills(): void {
  automaticBackfillTriggered.clear()
}
