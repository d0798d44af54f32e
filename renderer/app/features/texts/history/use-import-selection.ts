/*
 * Keeps the set of chosen chat ids and changes it by single clicks, shift ranges, select-all and
 * removal. The set holds ids only; the conversations are looked up in the model on each render, so
 * an id the model doesn't list stays in the set but yields no conversation.
 */
import { useRef, useState } from 'react'
import type { EligibleConversation } from '#shared/texts/conversations.ts'
import type { ChatSyncListModel } from '../conversations/use-chat-sync-list.ts'
import { applyRangeSelection, isSelectable, selectAllEligibleMatches } from './selection.ts'

const chatIdsOf = (rows: EligibleConversation[]): string[] => rows.map(({ chatId }) => chatId)

/** The conversations that are chosen for the next import. */
export function useImportSelection(model: ChatSyncListModel) {
  const { eligibilityByChatId, visibleConversations } = model
  const [selectedChatIds, setSelectedChatIds] = useState<ReadonlySet<string>>(new Set())
  const rangeAnchor = useRef<string>(undefined)
  // Worked out on each render, so that comparing sizes tells whether select-all would add
  // anything.
  const withAllEligible = selectAllEligibleMatches(selectedChatIds, visibleConversations, eligibilityByChatId, model.importStatusByHandle)

  function onToggle(chatId: string, checked: boolean, { shiftKey }: { shiftKey: boolean }): void {
    // Shift on the anchor itself counts as a plain click. The anchor then moves to the clicked
    // row: after a click on A and shift on C, the next range starts at C.
    const anchor = shiftKey && rangeAnchor.current !== chatId ? rangeAnchor.current : undefined
    rangeAnchor.current = chatId
    const order = chatIdsOf([...model.primaryConversations, ...(model.showWithoutContact ? model.withoutContactConversations : [])])
    const selectableIds = new Set(chatIdsOf(visibleConversations.filter((row) => isSelectable(row, eligibilityByChatId.get(row.chatId)))))
    setSelectedChatIds((current) => applyRangeSelection(current, order, selectableIds, anchor, chatId, checked))
  }

  return {
    selectedChatIds,
    /** In the order of the list. */
    conversations: model.conversations.filter(({ chatId }) => selectedChatIds.has(chatId)),
    onToggle,
    canSelectMore: withAllEligible.size > selectedChatIds.size,
    selectAllEligible: () => setSelectedChatIds(withAllEligible),
    // Filters the current set rather than the rendered one, so updates queued in the same render
    // aren't lost.
    remove: (chatIds: string[]) => setSelectedChatIds((current) => new Set([...current].filter((id) => !chatIds.includes(id)))),
    clear: () => setSelectedChatIds(new Set())
  }
}
