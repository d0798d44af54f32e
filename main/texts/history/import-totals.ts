import type { HistoryImportEnd, HistoryImportRun } from '#shared/texts/history-import.ts'

export type ImportTotals = Omit<HistoryImportRun, 'isActive' | 'waiting'>

export const NOTHING_YET: ImportTotals = {
  ended: 0,
  completedChatIds: [],
  accepted: 0,
  rejected: 0,
  conversations: 0,
  canceled: false,
  error: null
}

export function addEnd(totals: ImportTotals, chatId: string, end: HistoryImportEnd): ImportTotals {
  const ended = totals.ended + 1
  if (end.status === 'failed') return { ...totals, ended, error: end.error }
  return {
    ...totals,
    ended,
    completedChatIds: end.status === 'completed' ? [...totals.completedChatIds, chatId] : totals.completedChatIds,
    accepted: totals.accepted + end.accepted,
    rejected: totals.rejected + end.rejected,
    conversations: totals.conversations + (end.accepted > 0 ? 1 : 0)
  }
}
