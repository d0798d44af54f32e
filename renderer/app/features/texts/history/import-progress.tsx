/*
 * Shows the progress line as long as an import runs or waits, and the error of a run that ended
 * early.
 */
import { LoaderCircle } from 'lucide-react'
import { Button } from '#packages/ui/index.ts'
import { InlineNotice } from '../notices.tsx'
import { describeImportProgress } from './import-texts.ts'
import type { ImportRun } from './use-import-run.ts'

/** How far the imports are, and why one of them ended early. */
export function ImportProgress({ run: { progress, isCancelling, cancel } }: { run: ImportRun }) {
  if (!progress) return null
  // A paused run is not active but still has chats waiting: it keeps its text and the Cancel
  // button and loses only the spinner. The error depends on neither, so it can stand alone.
  const { isActive, waiting, error } = progress.run
  return (
    <>
      {(isActive || waiting.length > 0) && (
        <div className="flex items-center gap-1.5 text-table-cell text-secondary">
          {isActive && <LoaderCircle aria-hidden className="size-3.5 shrink-0 animate-spin" />}
          <p role="status" className="flex-1 tabular-nums">
            {describeImportProgress(progress)}
          </p>
          <Button variant="outline" size="sm" disabled={isCancelling} onClick={cancel}>
            Cancel
          </Button>
        </div>
      )}
      {error && <InlineNotice>Import didn’t finish. Try again. ({error})</InlineNotice>}
    </>
  )
}
