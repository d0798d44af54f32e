import { useEffect, useState } from 'react'
import { usePushedState } from '../page/use-pushed-state.ts'
import { NubWidget } from './nub-widget.tsx'
import { watchInteractiveRects } from './watch-interactive-rects.ts'

export function RecordingNubRoot() {
  const { getSnapshot, onSnapshot, onPointerPresence } = window.recordingNubAPI
  const snapshot = usePushedState(getSnapshot, onSnapshot)
  const [isPointerPresent, setPointerPresent] = useState(false)
  useEffect(() => onPointerPresence(setPointerPresent), [onPointerPresence])

  return (
    <div ref={reportRectsOf} className="fixed inset-0">
      {snapshot && <NubWidget snapshot={snapshot} isPointerPresent={isPointerPresent} />}
    </div>
  )
}

function reportRectsOf(surface: HTMLDivElement): () => void {
  return watchInteractiveRects(surface, window.recordingNubAPI.reportInteractiveRects)
}
