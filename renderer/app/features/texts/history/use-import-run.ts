/*
 * Starts and cancels imports and turns the progress that comes back into what the screen shows.
 * Starting only sends requests; the state shown afterwards comes from the followed progress, not
 * from their answers. Once a run is over, its totals stay for ten seconds and then go.
 */
import { useEffect, useState } from 'react'
import type { HistoryImportProgress, HistoryImportRun } from '#shared/texts/history-import.ts'
import { buildHistoryImportStartRequest, useCancelHistoryImport, type ReachableConversation } from './import-requests.ts'
import { describeImportStartError } from './import-texts.ts'
import { useHistoryImportProgress } from './use-history-import-progress.ts'

const IMPORT_SUMMARY_VISIBLE_MS = 10_000

export type ImportRun = ReturnType<typeof useImportRun>

/** Hands conversations over to the main process, which imports one after another, and shows how far it is with all that wait there. */
export function useImportRun() {
  const progress = useHistoryImportProgress()
  const { mutate: cancelImports, isPending: isCancelPending } = useCancelHistoryImport()
  const [startError, setStartError] = useState<string>()
  // Holds the very progress object whose time is up, not a flag, so a later object shows its
  // totals without any reset.
  const [toldLongEnough, setToldLongEnough] = useState<HistoryImportProgress>()

  const isActive = progress?.run.isActive ?? false
  const isOver = progress !== null && !isActive && progress.run.waiting.length === 0
  useEffect(() => {
    if (!isOver) return
    // A new progress object clears this timer and, if the run is still over, starts another ten
    // seconds.
    const timer = setTimeout(() => setToldLongEnough(progress), IMPORT_SUMMARY_VISIBLE_MS)
    return () => clearTimeout(timer)
  }, [isOver, progress])

  return {
    progress,
    isActive,
    startError,
    totals: isOver && progress !== toldLongEnough && hasResult(progress.run) ? progress.run : undefined,
    // Sends all requests without waiting in between. One failure doesn't stop the others, and the
    // last to fail sets the message.
    start(conversations: ReachableConversation[]) {
      setStartError(undefined)
      for (const conversation of conversations) {
        window.desktopBridge.imessage
          .startHistoryImport(buildHistoryImportStartRequest(conversation))
          .catch((failure) => setStartError(describeImportStartError(failure)))
      }
    },
    isCancelling: isCancelPending || progress?.status === 'cancelling',
    cancel: () => cancelImports()
  }
}

/**
 * A run that completed, accepted and rejected nothing and wasn't cancelled has no summary.
 */
function hasResult({ completedChatIds, accepted, rejected, canceled }: HistoryImportRun): boolean {
  return completedChatIds.length > 0 || accepted + rejected > 0 || canceled
}
