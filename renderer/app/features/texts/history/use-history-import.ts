/*
 * Joins the pieces of a history import into one object for the screen that shows them. Past
 * imports supply contact ids for the conversation list, and the list's model feeds both the
 * selection and the queue. The run's progress flows back: chats it has completed leave the
 * selection, and their contacts come first among the imported ones.
 */
import { useEffect, useEffectEvent } from 'react'
import { useChatSyncList } from '../conversations/use-chat-sync-list.ts'
import { useImportQueue } from './import-queue.tsx'
import { isReachable } from './import-requests.ts'
import { recentlyImportedContactIds } from './import-status.ts'
import { getImportDisabledReason } from './import-texts.ts'
import { useHistoryImportCapability } from './use-history-import-capability.ts'
import { useHistoryImports } from './use-history-imports.ts'
import { useImportRun } from './use-import-run.ts'
import { useImportSelection } from './use-import-selection.ts'

/**
 * Caps the past contacts asked for and, again, the merged list returned below.
 */
const PAST_IMPORTED_CONVERSATION_LIMIT = 5

export type HistoryImport = ReturnType<typeof useHistoryImport>

/** The list of conversations with what imports them. Only the progress is followed before the list is asked for. */
export function useHistoryImport({ isListRequested }: { isListRequested: boolean }) {
  const { data: capability } = useHistoryImportCapability()
  const { data: pastImports = [] } = useHistoryImports({ enabled: isListRequested })
  const pastContactIds = recentlyImportedContactIds(pastImports, PAST_IMPORTED_CONVERSATION_LIMIT)
  const model = useChatSyncList({ enabled: isListRequested, extraContactIds: isListRequested ? pastContactIds : [] })
  const selection = useImportSelection(model)
  const queue = useImportQueue(model)
  const run = useImportRun()

  const completedChatIds = run.progress?.run.completedChatIds
  // A completed chat the model has no eligibility for gives an empty array, which flatMap drops.
  const contactIdsOfRun = completedChatIds?.flatMap((chatId) => model.eligibilityByChatId.get(chatId)?.contactId ?? []) ?? []
  // As an effect event it always calls the latest remove without being a dependency, so the effect
  // runs when the completed ids change and not after every render.
  const clearCompleted = useEffectEvent(selection.remove)
  useEffect(() => clearCompleted(completedChatIds ?? []), [completedChatIds])

  const verdicts = selection.conversations.map(({ chatId }) => model.eligibilityByChatId.get(chatId))
  const disabledReason = getImportDisabledReason(capability, verdicts)

  return {
    model,
    selection,
    queue,
    run,
    importedContactIds: [...new Set([...contactIdsOfRun, ...pastContactIds])].slice(0, PAST_IMPORTED_CONVERSATION_LIMIT),
    disabledReason,
    canImportSelection: !disabledReason && selection.conversations.length > 0 && selection.conversations.every(isReachable),
    // Filters again by isReachable, since start accepts only reachable conversations.
    importSelection: () => run.start(selection.conversations.filter(isReachable))
  }
}
