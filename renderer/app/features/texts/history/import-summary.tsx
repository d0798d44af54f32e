/*
 * Shows the summary of a finished run and lets it slide shut when the run is gone. The last run is
 * kept in state, so its text stays readable while the slot closes.
 */
import { CircleCheck } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn, usePrefersReducedMotion } from '#packages/ui/index.ts'
import type { HistoryImportRun } from '#shared/texts/history-import.ts'
import { summarizeImport } from './import-texts.ts'

/**
 * Has to match the duration-300 class below: a shorter time would cut the closing off.
 */
const TRANSITION_MS = 300

/** Opens for the summary of a run, and closes over it when the totals are gone. */
export function ImportSummarySlot({ run }: { run: HistoryImportRun | undefined }) {
  const standsStill = usePrefersReducedMotion()
  const [shown, setShown] = useState(run)
  // Setting state while rendering makes React render again at once; the comparison ends that after
  // one round.
  if (run && run !== shown) setShown(run)
  useEffect(() => {
    if (run) return
    const timer = setTimeout(() => setShown(undefined), standsStill ? 0 : TRANSITION_MS)
    // A new run within the 300 ms clears the timer, which would otherwise empty the slot under it.
    return () => clearTimeout(timer)
  }, [run, standsStill])

  if (!shown) return null
  return (
    <div
      className={cn(
        'grid transition-[grid-template-rows,opacity] duration-300 motion-reduce:transition-none starting:grid-rows-[0fr] starting:opacity-0',
        run ? 'grid-rows-[1fr]' : 'grid-rows-[0fr] opacity-0'
      )}
    >
      <div className="overflow-hidden">
        <ImportSummary run={shown} />
      </div>
    </div>
  )
}

function ImportSummary({ run }: { run: HistoryImportRun }) {
  const { headline, detail } = summarizeImport(run)
  return (
    <div role="status" className="flex gap-1.5 px-4 pb-3 text-table-cell">
      <CircleCheck aria-hidden className="mt-0.5 size-3.5 shrink-0 text-success" />
      <div>
        <p>{headline}</p>
        {detail && <p className="text-secondary">{detail}</p>}
      </div>
    </div>
  )
}
