import { useLocation } from '@tanstack/react-router'
import { useEffect, type ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'
import { useNoteDelivery } from '../../features/meetings/page/local-first/use-note-delivery.ts'
import { rememberNonSettingsPath } from '../../features/settings/last-non-settings-path.ts'
import type { SignOut } from '../../base/session/use-auth.ts'
import { DRAG } from '../../base/top-bar/window-drag.ts'
import { framePlaceOf } from './frame-place.ts'
import { useAppListeners } from './use-app-listeners.ts'
import { useMainProcessRequests } from './use-main-process-requests.ts'
import { useMeetingEscape } from './use-meeting-escape.ts'
import { usePageFocus } from './use-page-focus.ts'
import { useStrayPresses } from './use-stray-presses.ts'
import { WindowFrame } from './window-frame.tsx'

interface LayoutProps {
  /** The routed page. */
  children: ReactNode
  onLogout: SignOut
}

/** What surrounds every page of a signed-in user. What listens for the main process lives here, so it outlives the pages. */
export function Layout({ children, onLogout }: LayoutProps) {
  const path = useLocation({ select: ({ pathname }) => pathname })
  const place = framePlaceOf(path)
  useAppListeners()
  useMainProcessRequests(path)
  useNoteDelivery(path)
  useMeetingEscape(place.isMeeting)
  useStrayPresses()
  usePageFocus()
  useEffect(() => {
    // Asked earlier, it would have the page laid out once more.
    requestAnimationFrame(dropSelectedPage)
  }, [path])
  useEffect(() => {
    if (!place.isSettings) rememberNonSettingsPath(path)
  }, [path, place.isSettings])

  if (!place.isOnboarding) {
    return (
      <WindowFrame place={place} onLogout={onLogout}>
        {children}
      </WindowFrame>
    )
  }
  return (
    <div className="relative h-screen overflow-auto">
      <div className={cn('absolute inset-x-0 top-0 h-12', DRAG)} />
      {children}
    </div>
  )
}

/** A selection that reaches around the page would hold the next one too. One in a note stays, as its meeting can come at any moment. */
function dropSelectedPage(): void {
  const selection = getSelection()
  const page = document.querySelector('main')
  if (selection && !selection.isCollapsed && selection.getRangeAt(0).commonAncestorContainer.contains(page)) selection.removeAllRanges()
}
