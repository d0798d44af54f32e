import { useState, useSyncExternalStore } from 'react'
import type { FramePlace } from './frame-place.ts'

/** In a narrower window the sidebar only opens over the page. */
const SIDEBAR_AUTO_COLLAPSE_WIDTH_PX = 960

export interface Sidebar {
  isDocked: boolean
  isOverlayOpen: boolean
  toggle(): void
  closeOverlay(): void
}

/** Where the sidebar shows. Over a page it lies only while it is needed, and what the user chose for the docked one holds until it is back. */
export function useSidebar({ isMeeting, isSettings }: FramePlace): Sidebar {
  const [isPreferredOpen, setIsPreferredOpen] = useState(true)
  const [wasOverlayOpened, setWasOverlayOpened] = useState(false)
  const isNarrow = useSyncExternalStore(subscribeToResize, () => window.innerWidth < SIDEBAR_AUTO_COLLAPSE_WIDTH_PX)

  const canOverlay = (isMeeting || isNarrow) && !isSettings
  if (wasOverlayOpened && !canOverlay) setWasOverlayOpened(false)
  return {
    isDocked: isPreferredOpen && !isMeeting && !isNarrow,
    isOverlayOpen: wasOverlayOpened && canOverlay,
    toggle: () => (canOverlay ? setWasOverlayOpened(!wasOverlayOpened) : setIsPreferredOpen(!isPreferredOpen)),
    closeOverlay: () => setWasOverlayOpened(false)
  }
}

function subscribeToResize(onResize: () => void): () => void {
  window.addEventListener('resize', onResize)
  return () => window.removeEventListener('resize', onResize)
}
