/*
 * Carries out the user's answer to a prompt about syncing a contact's texts. The pending prompt is
 * found by whichever of its handles the answer names; then the contact is snoozed, or its handles
 * are turned on one after another, and last the prompt is removed. When turning on fails, the
 * error leaves before that removal.
 */
import { rawHandle, isSpelledAlike } from '#shared/texts/handles.ts'
import type { HistoryMode } from '#shared/texts/sync-policy.ts'
import type { PromptAnswer, PromptHandleEntry } from '#shared/texts/sync-prompts.ts'
import { currentAccount } from '../account.ts'
import { getConnectionSnapshot } from '../connection/connection-state.ts'
import { enqueueHistoryImport, withdrawHistoryImportsOf } from '../history/history-import-queue.ts'
import { enableChatWithHistoryMode } from '../policy/new-only-chats.ts'
import { enableChat, getOwnerSyncPolicy } from '../policy/sync-policy-api.ts'
import { handlesOf } from './merge-prompts.ts'
import { listPendingPrompts, removePendingPromptsForContact } from './pending-prompts.ts'
import { snoozeContact } from './prompt-snoozes.ts'

/** Answers for the whole contact behind the handle. Fails with the first handle that could not be turned on. */
export async function answerPrompt({ handle, answer, historyMode }: PromptAnswer): Promise<void> {
  const prompt = listPendingPrompts().find((pending) => handlesOf(pending).some((entry) => isSpelledAlike(entry.handle, handle)))
  if (!prompt) return
  if (answer === 'not_now') snoozeContact(prompt.contactId)
  else await syncHandles(handlesOf(prompt), historyMode)
  removePendingPromptsForContact(prompt.contactId)
}

async function syncHandles(entries: PromptHandleEntry[], mode: HistoryMode): Promise<void> {
  const account = currentAccount()
  const { connectionId } = getConnectionSnapshot()
  if (!connectionId) throw new Error('iMessage is not connected on this Mac')
  const enabled: PromptHandleEntry[] = []
  try {
    for (const entry of entries) {
      // Read anew for each handle, because enableChat is given the revision, and turning on the
      // handle before may have changed it.
      const { revision } = (await getOwnerSyncPolicy(connectionId)).owner_policy
      const enable = () => enableChat(connectionId, revision, rawHandle(entry.rawHandle))
      await enableChatWithHistoryMode({ mode, handle: entry.rawHandle, enable })
      // An import queued earlier would still bring in old messages, which this mode is to leave
      // out.
      if (mode === 'new_only') withdrawHistoryImportsOf(entry.rawHandle)
      // Reached only once the chat is on, so the finally block sees no handle that failed.
      enabled.push(entry)
    }
  } finally {
    // What was turned on before a failure gets its history all the same.
    for (const entry of mode === 'new_only' ? [] : enabled) {
      // The account can change during the awaits above, and these handles belong to the one that
      // answered.
      if (currentAccount() !== account) break
      enqueueHistoryImport({ handle: rawHandle(entry.rawHandle), syncHandle: entry.handle, chatId: entry.chatId })
    }
  }
}
