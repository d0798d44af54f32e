import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import type { HistoryImportSessionState } from '#shared/texts/history-import.ts'
import { HISTORY_IMPORTS_QUERY_KEY, markStale } from '../query-keys.ts'
import { runningImportState } from './import-status.ts'

/** Follows the import that the main process runs, whoever started it. `latestRef` is ahead of the drawing. */
export function useHistoryImportProgress() {
  const queryClient = useQueryClient()
  const [progress, setProgress] = useState<HistoryImportSessionState | null>(null)
  const latestRef = useRef(progress)

  useEffect(() => {
    const { imessage } = window.desktopBridge
    let isFirstReadWanted = true
    function adopt(state: HistoryImportSessionState | null): void {
      latestRef.current = state
      setProgress(state)
    }
    const unsubscribe = imessage.onHistoryImportProgress((state) => {
      isFirstReadWanted = false
      if (state.status !== latestRef.current?.status) markStale(queryClient, HISTORY_IMPORTS_QUERY_KEY)
      adopt(state)
    })
    imessage.getHistoryImportState().then(
      (state) => isFirstReadWanted && adopt(runningImportState(state)),
      // The next event tells as much.
      () => {}
    )
    return () => {
      isFirstReadWanted = false
      unsubscribe()
    }
  }, [queryClient])

  return { progress, latestRef }
}
