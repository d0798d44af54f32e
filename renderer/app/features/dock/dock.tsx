import { LazyMotion, MotionConfig } from 'motion/react'
import { lazy, Suspense } from 'react'
import { pageShown } from '../../base/time/page-shown.ts'
import { useStaleSummaryCaptureObserver } from '../recording/summaries/use-stale-summary-capture-observer.ts'
import { DockSlotProvider } from './surface/dock-slot-provider.tsx'
import { DockSurface } from './surface/dock-surface.tsx'
import { useRecordingWidgetState } from './widget/use-recording-widget-state.ts'

// The first page is not to wait for the recording's controls. The chat's composer comes with it, or a press there would hit the page.
const RecordingWidget = lazy(async () => {
  await pageShown()
  return { default: (await import('./widget/recording-widget.tsx')).RecordingWidget }
})

/** Nothing moves in the first picture. */
async function loadAnimations() {
  await pageShown()
  return (await import('./surface/animations.ts')).domAnimation
}

interface DockProps {
  /** Told how many pixels the dock covers at the bottom of the workspace. */
  onBottomInsetChange: (height: number) => void
}

/** The recording's controls and the chat, over the bottom of every page. */
export function Dock({ onBottomInsetChange }: DockProps) {
  const widgetState = useRecordingWidgetState()
  return (
    <LazyMotion features={loadAnimations}>
      <MotionConfig reducedMotion="user">
        <DockSlotProvider>
          <StaleSummaryCaptureObserver />
          <Suspense>
            <RecordingWidget state={widgetState} />
          </Suspense>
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
