import { LoaderCircle } from 'lucide-react'
import { Button } from '#packages/ui/index.ts'
import { InlineNotice } from '../notices.tsx'
import { describeImportProgress, STARTING_IMPORT } from './import-texts.ts'
import type { ImportRun } from './use-import-run.ts'

/** How far the running import is, or why the last one ended early. */
export function ImportProgress({ run: { progress, position, isActive, isCancelling, cancel } }: { run: ImportRun }) {
  if (!progress) return null
  return (
    <>
      {isActive && (
        <div className="flex items-center gap-1.5 text-table-cell text-secondary">
          <LoaderCircle aria-hidden className="size-3.5 shrink-0 animate-spin" />
          <p role="status" className="flex-1 tabular-nums">
            {/* Between two conversations the state is still that of the one before. */}
            {describeImportProgress(progress) || STARTING_IMPORT}
            {position && position.of > 1 && ` · conversation ${position.number} of ${position.of}`}
          </p>
          <Button variant="outline" size="sm" disabled={isCancelling} onClick={cancel}>
            Cancel
          </Button>
        </div>
      )}
      {progress.status === 'failed' && <InlineNotice>Import didn’t finish. Try again. ({progress.error})</InlineNotice>}
    </>
  )
}
