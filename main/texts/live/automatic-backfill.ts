import { rawHandle } from '#shared/texts/handles.ts'
import type { PromptHandleEntry } from '#shared/texts/sync-prompts.ts'
import { enqueueHistoryImport } from '../history/history-import-queue.ts'
import type { MessageResult } from '../requests/wire-message.ts'

/** Under automatic sync a contact's first new message brings the earlier ones after it. */
export function maybeStartAutomaticBackfill(
  alreadyTriggered: Set<string>,
  { rawHandle: value, handle: syncHandle, chatId }: PromptHandleEntry,
  contactId: string,
  results: MessageResult[]
): void {
  const messageId = results.find(({ outcome, imessageMessageId }) => outcome === 'accepted' && imessageMessageId)?.imessageMessageId
  if (!messageId || alreadyTriggered.has(contactId)) return
  alreadyTriggered.add(contactId)
  enqueueHistoryImport({ handle: rawHandle(value), syncHandle, chatId, triggerImessageMessageId: messageId })
}
