import { useLayoutEffect } from 'react'
import { dismissTransientOverlays } from './transient-overlays.ts'

/** Stands inside a dialog's panel, which exists only while the dialog is open, and closes the menus that were open before it. */
export function OpensOverOverlays({ onOpen }: { onOpen: () => void }) {
  useLayoutEffect(() => {
    onOpen()
    dismissTransientOverlays()
  }, [onOpen])
  return null
}
