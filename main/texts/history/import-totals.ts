import type { HistoryImportEnd, HistoryImportTotals } from '#shared/texts/history-import.ts'

export function addEnd(totals: HistoryImportTotals, chatId: string, end: HistoryImportEnd): HistoryImportTotals {
  const ended = totals.ended + 1
  if (end.status === 'failed') return { ...totals, ended, error: end.error }
  return {
    ...totals,
    ended,
    canceled: totals.canceled || end.status === 'cancelled',
    completedChatIds: end.status === 'completed' ? [...totals.completedChatIds, chatId] : totals.completedChatIds,
    accepted: totals.accepted + end.accepted,
    rejected: totals.rejected + end.rejected,
    conversations: totals.conversations + (end.accepted > 0 ? 1 : 0)
  }
}
