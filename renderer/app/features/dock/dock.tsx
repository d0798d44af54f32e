import { lazy, Suspense } from 'react'
import { pageShown } from '../../base/time/page-shown.ts'

export interface DockProps {
  /** Told how many pixels the dock covers at the bottom of the workspace. */
  onBottomInsetChange: (height: number) => void
}

// The first page is not to wait for the dock's script.
const DockContent = lazy(async () => {
  await pageShown()
  return { default: (await import('./dock-content.tsx')).DockContent }
})

/** The recording's controls and the chat, over the bottom of every page. */
export function Dock(props: DockProps) {
  return (
    <Suspense>
      <DockContent {...props} />
    </Suspense>
  )
}
