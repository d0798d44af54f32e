import { useState } from 'react'
import { useLatestCallback } from '#packages/ui/index.ts'
import { useChatSyncList } from '../conversations/use-chat-sync-list.ts'
import { useImportQueue } from './import-queue.tsx'
import { isReachable, type ReachableConversation } from './import-requests.ts'
import { recentlyImportedContactIds } from './import-status.ts'
import { getImportDisabledReason } from './import-texts.ts'
import { useHistoryImportCapability } from './use-history-import-capability.ts'
import { useHistoryImports } from './use-history-imports.ts'
import { useImportRun } from './use-import-run.ts'
import { useImportSelection } from './use-import-selection.ts'

const PAST_IMPORTED_CONVERSATION_LIMIT = 5

export type HistoryImport = ReturnType<typeof useHistoryImport>

/** The list of conversations with what imports them. Only the progress is followed before the list is asked for. */
export function useHistoryImport({ isListRequested }: { isListRequested: boolean }) {
  const { data: capability } = useHistoryImportCapability()
  const { data: pastImports = [] } = useHistoryImports({ enabled: isListRequested })
  const [contactIdsOfRun, setContactIdsOfRun] = useState<string[]>([])
  const importedContactIds = [
    ...new Set([...contactIdsOfRun, ...recentlyImportedContactIds(pastImports, PAST_IMPORTED_CONVERSATION_LIMIT)])
  ].slice(0, PAST_IMPORTED_CONVERSATION_LIMIT)
  const model = useChatSyncList({ enabled: isListRequested, extraContactIds: isListRequested ? importedContactIds : [] })
  const selection = useImportSelection(model)
  const queue = useImportQueue(model)
  const run = useImportRun()

  const verdicts = selection.conversations.map(({ chatId }) => model.eligibilityByChatId.get(chatId))
  const disabledReason = getImportDisabledReason(capability, verdicts)

  // A run takes its time, and goes by the policy as it is when a conversation's turn comes.
  const turnOn = useLatestCallback(async (conversation: ReachableConversation) => {
    if (!model.isOn(conversation)) await model.chatSync.enable(conversation.participantHandle, 'include_earlier')
  })

  function start(conversations: ReachableConversation[], { turnOnFirst }: { turnOnFirst: boolean }): void {
    setContactIdsOfRun([])
    run.start(conversations, {
      ...(turnOnFirst && { prepare: turnOn }),
      onImported({ chatId }) {
        const contactId = model.eligibilityByChatId.get(chatId)?.contactId
        if (contactId) setContactIdsOfRun((earlier) => [...earlier, contactId])
        selection.remove(chatId)
      }
    })
  }

  return {
    model,
    selection,
    queue,
    run,
    importedContactIds,
    disabledReason,
    canImportSelection: !disabledReason && selection.conversations.length > 0 && selection.conversations.every(isReachable),
    importSelection: () => start(selection.conversations.filter(isReachable), { turnOnFirst: true }),
    /** The user was promised the earlier messages: what can't start now waits in the queue. */
    importTurnedOnChat(conversation: ReachableConversation) {
      if (capability?.available && !run.isActive) start([conversation], { turnOnFirst: false })
      else queue.add(conversation)
    }
  }
}
