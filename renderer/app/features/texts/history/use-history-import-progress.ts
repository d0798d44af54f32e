import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import type { HistoryImportProgress } from '#shared/texts/history-import.ts'
import { HISTORY_IMPORTS_QUERY_KEY, markStale, SYNC_POLICY_QUERY_KEY } from '../query-keys.ts'

/** Hundreds of conversations bring more news than the lists can be read for. */
const NEWS_COLLECTED_FOR_MS = 500

/** Follows the imports of the main process, whoever asked for them. */
export function useHistoryImportProgress(): HistoryImportProgress | null {
  const queryClient = useQueryClient()
  const [progress, setProgress] = useState<HistoryImportProgress | null>(null)

  useEffect(() => {
    const { imessage } = window.desktopBridge
    let known: HistoryImportProgress | null = null
    let isFirstReadWanted = true
    let pendingRead: ReturnType<typeof setTimeout> | undefined
    /** Each import has a record on the backend, and turns its conversation on. */
    function readListsSoon(): void {
      pendingRead ??= setTimeout(() => {
        pendingRead = undefined
        markStale(queryClient, HISTORY_IMPORTS_QUERY_KEY, SYNC_POLICY_QUERY_KEY)
      }, NEWS_COLLECTED_FOR_MS)
    }
    function adopt(next: HistoryImportProgress): void {
      isFirstReadWanted = false
      known = next
      setProgress(next)
    }
    const unsubscribe = imessage.onHistoryImportProgress((next) => {
      if (next.status !== known?.status || next.run.waiting.length !== known.run.waiting.length) readListsSoon()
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
      clearTimeout(pendingRead)
      unsubscribe()
    }
  }, [queryClient])

  return progress
}
