import { useEffect, useRef, useState } from 'react'
import { reportEvent } from '#packages/openapi-client/index.ts'

/** Reports, once, how long it took from the first render until the note stood on the screen. */
export function useStableRenderReport(isNoteStableRendered: boolean): void {
  const [startedAt] = useState(() => performance.now())
  const isReported = useRef(false)
  useEffect(() => {
    if (!isNoteStableRendered || isReported.current) return
    isReported.current = true
    reportEvent('note', 'stable_render', { duration_ms: Math.round(performance.now() - startedAt) })
  }, [isNoteStableRendered, startedAt])
}
