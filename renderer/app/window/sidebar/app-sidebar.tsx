/*
 * Draws the sidebar from top to bottom: search, page links, chats, recent notes, and a footer
 * pushed to the lower edge. It keeps no state of its own: the current path decides which link is
 * active, and everything else goes out through the callbacks. `onNavigate` is handed to each part
 * that can lead to another page, so whoever shows the sidebar hears of it wherever the click was.
 */
import { useLocation } from '@tanstack/react-router'
import { House, Search, X } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { cn, IconButton, Kbd } from '#packages/ui/index.ts'
import { isPathActive } from '../../base/navigation/is-path-active.ts'
import { SIDEBAR_ROW } from '../../base/navigation/sidebar-row.ts'
import type { SignOut } from '../../base/session/use-auth.ts'
import { DRAG, NO_DRAG } from '../../base/top-bar/window-drag.ts'
import { ChatNavSection } from '../../features/chat/chat-nav-section.tsx'
import { ImessageSetupNavItem } from '../../features/texts/text-sync-slots.tsx'
import { AppUserMenu } from '../account-menu/app-user-menu.tsx'
import { modShortcutLabel } from './mod-shortcut-label.ts'
import { NavRow, type NavItem } from './nav-row.tsx'
import { RecentNotes } from './recent-notes.tsx'

/**
 * The label is translated once, when the module loads, and not on each render.
 */
const NAV_ITEMS: readonly NavItem[] = [{ to: '/events', label: translate('desktop:sidebar.home', 'Home'), icon: House }]

interface AppSidebarProps {
  /** Given where the sidebar lies over the page and has to be closed. */
  onClose?: () => void
  onLogout: SignOut
  /** Called before the sidebar leads anywhere. */
  onNavigate?: () => void
  /** Opens the search for meetings. */
  onSearch(): void
}

/** The window's navigation: search, pages, chats, recent meetings and the account. */
export function AppSidebar({ onClose, onLogout, onNavigate, onSearch }: AppSidebarProps) {
  // Selecting the pathname keeps a change of only the search or the hash from rendering the
  // sidebar again.
  const path = useLocation({ select: ({ pathname }) => pathname })
  // The top padding is as high as the strip with the close button, which lies over it. The content
  // therefore starts at the same height with or without `onClose`.
  return (
    <div className="relative flex h-full w-60 flex-col gap-3 px-2 pt-12 pb-2 select-none">
      {onClose && (
        <div className={cn('absolute inset-x-0 top-0 flex h-12 items-center justify-end px-2', DRAG)}>
          <IconButton
            icon={X}
            variant="ghost"
            size="md"
            aria-label={translate('desktop:sidebar.close', 'Close sidebar')}
            data-testid="sidebar-overlay-close-button"
            onClick={onClose}
            className={NO_DRAG}
          />
        </div>
      )}
      <div className="flex flex-col gap-0.5">
        <button
          type="button"
          aria-label={translate('desktop:sidebar.searchMeetings', 'Search meetings')}
          data-active={false}
          onClick={() => {
            // Comes before the search opens, as the prop promises. Where no `onNavigate` is given,
            // the search opens all the same.
            onNavigate?.()
            onSearch()
          }}
          className={cn(SIDEBAR_ROW, 'h-8 font-medium')}
        >
          <Search aria-hidden />
          <span className="flex-1 text-left">{translate('shared:actions.search', 'Search')}</span>
          <Kbd>{modShortcutLabel('K', window.desktopBridge.platform)}</Kbd>
        </button>
        <nav aria-label={translate('desktop:sidebar.primary', 'Primary')} className="flex flex-col gap-0.5">
          {NAV_ITEMS.map((item) => (
            <NavRow key={item.to} item={item} active={isPathActive(path, item.to)} onNavigate={onNavigate} />
          ))}
        </nav>
      </div>
      <ChatNavSection onNavigate={onNavigate} />
      <RecentNotes onNavigate={onNavigate} />
      <footer className="mt-auto flex flex-col gap-1">
        <ImessageSetupNavItem onNavigate={onNavigate} />
        <AppUserMenu onLogout={onLogout} />
      </footer>
    </div>
  )
}
