import type { ConversationEligibility, EligibleConversation } from '#shared/texts/conversations.ts'
import { isImportable, type EligibilityByChatId } from '../conversations/eligibility.ts'
import { isReachable } from './import-requests.ts'
import { conversationImportStatus, isImportSettled, type ImportStatusByHandle } from './import-status.ts'

export function isSelectable(conversation: EligibleConversation, eligibility: ConversationEligibility | undefined): boolean {
  return isImportable(eligibility) && isReachable(conversation)
}

/** Adds every visible conversation that can be imported and is not yet. */
export function selectAllEligibleMatches(
  current: ReadonlySet<string>,
  visible: EligibleConversation[],
  eligibilityByChatId: EligibilityByChatId,
  importStatusByHandle: ImportStatusByHandle = new Map()
): Set<string> {
  const wanted = visible.filter(
    (row) => isSelectable(row, eligibilityByChatId.get(row.chatId)) && !isImportSettled(conversationImportStatus(row, importStatusByHandle))
  )
  return new Set([...current, ...wanted.map(({ chatId }) => chatId)])
}

/** Checks or clears every row from the anchor to the target; only the target when one of them is not on screen. */
export function applyRangeSelection(
  current: ReadonlySet<string>,
  order: string[],
  selectableIds: ReadonlySet<string>,
  anchor: string | undefined,
  target: string,
  checked: boolean
): Set<string> {
  const [from, to] = [order.findIndex((id) => id === anchor), order.indexOf(target)]
  const isRange = from >= 0 && to >= 0
  const next = new Set(current)
  for (const id of isRange ? order.slice(Math.min(from, to), Math.max(from, to) + 1) : [target]) {
    if (!checked) next.delete(id)
    else if (!isRange || selectableIds.has(id)) next.add(id)
  }
  return next
}
