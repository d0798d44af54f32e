import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { HistoryImportProgress } from '#shared/texts/history-import.ts'
import { HISTORY_IMPORTS_QUERY_KEY, markStale, SYNC_POLICY_QUERY_KEY } from '../query-keys.ts'

/** Hundreds of conversations bring more news than can be drawn, or than the lists can be read for. */
const NEWS_COLLECTED_FOR_MS = 500

/** Follows the imports of the main process, whoever asked for them. */
export function useHistoryImportProgress(): HistoryImportProgress | null {
  const queryClient = useQueryClient()
  const [progress, setProgress] = useState<HistoryImportProgress | null>(null)

  useEffect(() => {
    const { imessage } = window.desktopBridge
    let newest: HistoryImportProgress | null = null
    let shown: HistoryImportProgress | null = null
    let isFirstReadWanted = true
    let collecting: ReturnType<typeof setTimeout> | undefined
    function showNews(): void {
      collecting = undefined
      if (newest === shown) return
      // Each import has a record on the backend, and turns its conversation on.
      if (newest?.status !== shown?.status || newest?.run.waiting.length !== shown?.run.waiting.length)
        markStale(queryClient, HISTORY_IMPORTS_QUERY_KEY, SYNC_POLICY_QUERY_KEY)
      setProgress((shown = newest))
      collecting = setTimeout(showNews, NEWS_COLLECTED_FOR_MS)
    }
    const unsubscribe = imessage.onHistoryImportProgress((next) => {
      isFirstReadWanted = false
      newest = next
      if (!collecting) showNews()
    })
    imessage.getHistoryImportState().then(
      // What has ended before is no news.
      (first) => isFirstReadWanted && first && first.run.waiting.length > 0 && setProgress((newest = shown = first)),
      // The next event tells as much.
      () => {}
    )
    return () => {
      isFirstReadWanted = false
      clearTimeout(collecting)
      unsubscribe()
    }
  }, [queryClient])

  return progress
}
