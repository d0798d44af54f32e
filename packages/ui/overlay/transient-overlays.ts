import { useCallback, useEffect, useState } from 'react'
import { useReturnToWriter } from './use-return-to-writer.ts'

/** How to close each menu, popover and select that is open now and may be closed from outside. */
const openOverlays = new Set<() => void>()

/** Adds an open overlay to those that a dialog closes when it opens. Returns how to take it out again. */
export function registerTransientOverlay(dismiss: () => void): () => void {
  // Each registration is its own entry, even if two overlays share one callback.
  const entry = () => dismiss()
  openOverlays.add(entry)
  return () => void openOverlays.delete(entry)
}

/** Every dialog calls this when it opens, so that no menu floats over it. */
export function dismissTransientOverlays(): void {
  for (const dismiss of [...openOverlays]) dismiss()
}

export interface DismissibleOverlayOptions {
  open?: boolean
  defaultOpen?: boolean
  onOpenChange?: (open: boolean) => void
  /** Whether a dialog that opens closes this overlay. */
  dismissOnDialogOpen?: boolean
}

/** Drives the open state of a menu, popover, select or dialog, whether its owner holds the state or not. */
export function useDismissibleOverlayRoot({
  open: callersOpen,
  defaultOpen = false,
  onOpenChange: tellCaller,
  dismissOnDialogOpen = true
}: DismissibleOverlayOptions): { open: boolean; onOpenChange: (open: boolean) => void } {
  const [ownOpen, setOwnOpen] = useState(defaultOpen)
  const isControlled = callersOpen !== undefined
  const open = callersOpen ?? ownOpen
  useReturnToWriter(open)

  const onOpenChange = useCallback(
    (next: boolean) => {
      if (!isControlled) setOwnOpen(next)
      tellCaller?.(next)
    },
    [isControlled, tellCaller]
  )

  // An owner that holds the state and listens to nothing could not be told to close.
  const canBeDismissed = dismissOnDialogOpen && (!isControlled || tellCaller !== undefined)
  useEffect(() => {
    if (open && canBeDismissed) return registerTransientOverlay(() => onOpenChange(false))
  }, [open, canBeDismissed, onOpenChange])

  return { open, onOpenChange }
}
