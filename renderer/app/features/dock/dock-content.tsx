/*
 * Puts the dock together: the recording widget and the surface get the same widget state, and both
 * stand inside the provider whose slots let one draw in places that the other lends.
 */
import { domAnimation, LazyMotion, MotionConfig } from 'motion/react'
import { useStaleSummaryCaptureObserver } from '../recording/summaries/use-stale-summary-capture-observer.ts'
import type { DockProps } from './dock.tsx'
import { DockSlotProvider } from './surface/dock-slot-provider.tsx'
import { DockSurface } from './surface/dock-surface.tsx'
import { RecordingWidget } from './widget/recording-widget.tsx'
import { useRecordingWidgetState } from './widget/use-recording-widget-state.ts'

/** All of the dock. */
export function DockContent({ onBottomInsetChange }: DockProps) {
  // Read once for both, and above the provider, so this hook cannot reach the slots that are
  // provided below.
  const widgetState = useRecordingWidgetState()
  return (
    <LazyMotion features={domAnimation}>
      <MotionConfig reducedMotion="user">
        <DockSlotProvider>
          <StaleSummaryCaptureObserver />
          <RecordingWidget state={widgetState} />
          <DockSurface widgetKind={widgetState.kind} onBottomInsetChange={onBottomInsetChange} />
        </DockSlotProvider>
      </MotionConfig>
    </LazyMotion>
  )
}

/** A component of its own, so that what it reads doesn't draw the dock again. */
function StaleSummaryCaptureObserver() {
  useStaleSummaryCaptureObserver()
  return null
}
