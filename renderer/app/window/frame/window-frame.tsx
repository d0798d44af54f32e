/*
 * Composes the window around the routed page and holds the state its parts share. The place of the
 * page decides which top bar buttons and which sidebar show, and `useSidebar` adds the window's
 * width and the user's choice. From these comes one left inset, which goes to the top bar and
 * tells the workspace whether a sidebar stands beside it. Whether the search is open is kept here
 * too, as the shortcut, both forms of the app sidebar and the search itself need it.
 */
import { lazy, Suspense, useRef, useState, type ReactNode } from 'react'
import { useInternalDiagnosticsEnabled } from '../../features/diagnostics/use-internal-diagnostics-enabled.ts'
import { MenuBarSync } from '../../features/home/tray/menu-bar-sync.tsx'
import { TopBarMeetingAction } from '../../features/home/top-bar/top-bar-meeting-action.tsx'
import { MeetingSearchCommand } from '../../features/home/search/meeting-search-command.tsx'
import { RecordingNubSync } from '../../features/dock/island/recording-nub-sync.tsx'
import { RecordingReplacementDialog } from '../../features/dock/island/recording-replacement-dialog.tsx'
import { TopActiveRecordingBanner } from '../../features/dock/island/top-active-recording-banner.tsx'
import { SettingsSidebar } from '../../features/settings/settings-sidebar.tsx'
import { AppSidebar } from '../sidebar/app-sidebar.tsx'
import type { SignOut } from '../../base/session/use-auth.ts'
import { TopBarProvider } from '../../base/top-bar/top-bar-provider.tsx'
import { TopBarLeft, TopBarRight } from '../../base/top-bar/top-bar-slots.tsx'
import { DockedSidebar } from './docked-sidebar.tsx'
import { BackButton, SidebarToggle } from './frame-controls.tsx'
import type { FramePlace } from './frame-place.ts'
import { SidebarOverlay } from './sidebar-overlay.tsx'
import { useSearchShortcut } from './use-search-shortcut.ts'
import { useSidebar } from './use-sidebar.ts'
import { Workspace } from './workspace.tsx'

/**
 * `lazy` wants a module with a default export, so the named one is wrapped. The import starts when
 * the overlay is first rendered, which needs `showsDiagnostics`.
 */
const InternalDiagnosticsOverlay = lazy(async () => ({
  default: (await import('../../features/diagnostics/internal-diagnostics-overlay.tsx')).InternalDiagnosticsOverlay
}))

const SIDEBAR_WIDTH_PX = 240
/**
 * Goes into the inset alone: `SettingsSidebar` is given no width, so a change here does not resize
 * it.
 */
const SETTINGS_SIDEBAR_WIDTH_PX = 224

interface WindowFrameProps {
  place: FramePlace
  onLogout: SignOut
  children: ReactNode
}

/** The navigation, the top bar and the workspace with the routed page. */
export function WindowFrame({ place, onLogout, children }: WindowFrameProps) {
  const { isSettings, isMeeting, isFullPageChat } = place
  const sidebar = useSidebar(place)
  const [isSearchOpen, setIsSearchOpen] = useState(false)
  useSearchShortcut({ isOpen: isSearchOpen, onOpenChange: setIsSearchOpen, closeSidebar: sidebar.closeOverlay })
  const showsDiagnostics = useInternalDiagnosticsEnabled()
  // Shared by the toggle button and the overlay, which gives the focus back to it. In the settings
  // there is no button and the ref is null, but there the overlay cannot be open either.
  const toggle = useRef<HTMLButtonElement>(null)
  const openSearch = () => setIsSearchOpen(true)
  const dockedWidth = sidebar.isDocked ? SIDEBAR_WIDTH_PX : 0
  // The settings give 224 whatever the user chose for the other sidebar. Elsewhere a docked one
  // gives 240, and a meeting's page or a window under 960 pixels gives 0. An open overlay adds
  // nothing, as it lies over the page and must not push it aside.
  const paneLeftInsetPx = isSettings ? SETTINGS_SIDEBAR_WIDTH_PX : dockedWidth

  // What stands beside `Workspace` is no part of the routed page, so the syncs, the banner and the
  // dialogs stay mounted when the page changes.
  return (
    <TopBarProvider paneLeftInsetPx={paneLeftInsetPx}>
      <MenuBarSync />
      {!isSettings && (
        <TopBarLeft>
          <SidebarToggle ref={toggle} isSidebarVisible={sidebar.isDocked || sidebar.isOverlayOpen} onToggle={sidebar.toggle} />
          {(isMeeting || isFullPageChat) && <BackButton isFullPageChat={isFullPageChat} />}
        </TopBarLeft>
      )}
      {!isSettings && !isMeeting && !isFullPageChat && (
        <TopBarRight>
          <TopBarMeetingAction />
        </TopBarRight>
      )}
      <div className="flex h-screen bg-navigation">
        {isSettings ? (
          <SettingsSidebar />
        ) : (
          <DockedSidebar isVisible={sidebar.isDocked} widthPx={SIDEBAR_WIDTH_PX}>
            <AppSidebar onLogout={onLogout} onSearch={openSearch} />
          </DockedSidebar>
        )}
        <Workspace path={place.path} isBesideSidebar={paneLeftInsetPx > 0}>
          {children}
        </Workspace>
      </div>
      <SidebarOverlay
        isOpen={sidebar.isOverlayOpen}
        onClose={sidebar.closeOverlay}
        onLogout={onLogout}
        onSearch={openSearch}
        toggle={toggle}
      />
      <Suspense>{showsDiagnostics && <InternalDiagnosticsOverlay />}</Suspense>
      <MeetingSearchCommand open={isSearchOpen} onOpenChange={setIsSearchOpen} />
      <TopActiveRecordingBanner />
      <RecordingReplacementDialog />
      <RecordingNubSync />
    </TopBarProvider>
  )
}
