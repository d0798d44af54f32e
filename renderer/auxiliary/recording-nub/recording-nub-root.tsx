/*
 * Connects the widget to the main process. Snapshots and pointer presence come in through the
 * bridge and are passed down as props, while the areas that take the pointer are reported back.
 * Nothing is drawn before the first snapshot.
 */
import { useEffect, useState } from 'react'
import type { NubSnapshot } from '#shared/windows/recording-nub.ts'
import { usePushedState } from '../page/use-pushed-state.ts'
import { NubWidget } from './nub-widget.tsx'
import { watchInteractiveRects } from './watch-interactive-rects.ts'

export function RecordingNubRoot() {
  const { getSnapshot, onSnapshot, onPointerPresence } = window.recordingNubAPI
  const snapshot = usePushedState(getSnapshot, onSnapshot)
  const [isPointerPresent, setPointerPresent] = useState(false)
  // The subscription returns its own unsubscribe function, which the effect hands on as its
  // cleanup.
  useEffect(() => onPointerPresence(setPointerPresent), [onPointerPresence])
  return <FloatingWidgetSurface snapshot={snapshot} isPointerPresent={isPointerPresent} />
}

function FloatingWidgetSurface({ snapshot, isPointerPresent }: { snapshot: NubSnapshot | null; isPointerPresent: boolean }) {
  return (
    <div ref={reportRectsOf} className="fixed inset-0">
      {snapshot && <NubWidget snapshot={snapshot} isPointerPresent={isPointerPresent} />}
    </div>
  )
}

/**
 * Used as a ref callback whose returned function React runs on unmount. It stands at module level
 * to keep one identity; a new function on each render would tear down and rebuild the observers.
 */
function reportRectsOf(surface: HTMLDivElement): () => void {
  return watchInteractiveRects(surface, window.recordingNubAPI.reportInteractiveRects)
}
