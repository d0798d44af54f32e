import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { HistoryImportProgress } from '#shared/texts/history-import.ts'
import { CONVERSATION_ELIGIBILITY_QUERY_KEY, HISTORY_IMPORTS_QUERY_KEY, markStale, SYNC_POLICY_QUERY_KEY } from '../query-keys.ts'

/** Follows the imports of the main process, whoever asked for them. */
export function useHistoryImportProgress(): HistoryImportProgress | null {
  const queryClient = useQueryClient()
  const [progress, setProgress] = useState<HistoryImportProgress | null>(null)

  useEffect(() => {
    const { imessage } = window.desktopBridge
    let known: HistoryImportProgress | null = null
    let isFirstReadWanted = true
    function adopt(next: HistoryImportProgress): void {
      isFirstReadWanted = false
      known = next
      setProgress(next)
    }
    const unsubscribe = imessage.onHistoryImportProgress((next) => {
      const isNews = next.status !== known?.status || next.run.waiting.length !== known.run.waiting.length
      if (isNews) markStale(queryClient, HISTORY_IMPORTS_QUERY_KEY)
      // A conversation that was chosen is turned on before its import starts.
      if (isNews && next.status === 'starting') markStale(queryClient, SYNC_POLICY_QUERY_KEY, CONVERSATION_ELIGIBILITY_QUERY_KEY)
      adopt(next)
    })
    imessage.getHistoryImportState().then(
      // What has ended before is no news.
      (first) => isFirstReadWanted && first && first.run.waiting.length > 0 && adopt(first),
      // The next event tells as much.
      () => {}
    )
    return () => {
      isFirstReadWanted = false
      unsubscribe()
    }
  }, [queryClient])

  return progress
}
