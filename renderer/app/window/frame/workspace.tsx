import { useState, type CSSProperties, type ReactNode } from 'react'
import { DESKTOP_DOCK_LAYER_CLASS, cn } from '#packages/ui/index.ts'
import { Dock } from '../../features/dock/dock.tsx'
import { ROOM_FOR_PANEL_CLASS } from '../../features/dock-state/dock-layout.ts'
import { ErrorBoundary } from '../../base/error-reporting/error-boundary.tsx'
import { PermissionsBanner } from '../../features/recording/permissions/permissions-banner.tsx'
import { RecordingQuietBanner } from '../../features/recording/permissions/recording-quiet-banner.tsx'
import { WaitingRecordingBanner } from '../../features/recording/waiting-recording-banner.tsx'

interface WorkspaceProps {
  path: string
  /** Otherwise it needs a margin of its own at the left. */
  isBesideSidebar: boolean
  children: ReactNode
}

/** The page that is open, under its banners, with the dock over its lower edge. */
export function Workspace({ path, isBesideSidebar, children }: WorkspaceProps) {
  const [dockInset, setDockInset] = useState(0)
  return (
    <div
      data-fills-window={!isBesideSidebar || undefined}
      className={cn(
        'relative my-2 mr-2 min-w-0 flex-1 overflow-clip rounded-container border bg-primary shadow-xs dark:border-light transition-[margin] duration-[220ms] ease-[cubic-bezier(0.4,0,0.2,1)]',
        ROOM_FOR_PANEL_CLASS,
        !isBesideSidebar && 'ml-2'
      )}
      // Pages leave this much room at their end.
      style={{ '--desktop-dock-inset': `${dockInset}px` } as CSSProperties}
    >
      <div className="mr-(--beside-page) flex h-full flex-col pt-12">
        <PermissionsBanner />
        <WaitingRecordingBanner />
        <RecordingQuietBanner />
        <main className="min-h-0 flex-1 overflow-y-auto [container-type:size]">{children}</main>
      </div>
      <div className={cn('pointer-events-none absolute inset-x-0 top-12 bottom-0', DESKTOP_DOCK_LAYER_CLASS)}>
        {/* A chat that cannot be drawn must not end the listeners that save what is said. */}
        <ErrorBoundary
          component="dock"
          resetKey={path}
          noticeClassName="absolute bottom-4 left-1/2 size-auto min-h-0 -translate-x-1/2 rounded-container border bg-primary px-4 py-3 whitespace-nowrap shadow-lg"
        >
          <Dock onBottomInsetChange={setDockInset} />
        </ErrorBoundary>
      </div>
    </div>
  )
}
