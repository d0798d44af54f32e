import { useEffect, useLayoutEffect, useRef, type RefObject } from 'react'
import { isAtText } from '../keyboard/focus-to-read.ts'

const PANEL = '[data-radix-popper-content-wrapper]'
const CLOSED_DIALOG = ':is([role="dialog"], [role="alertdialog"])[data-state="closed"]'

/** Who wrote, or read a text, when the latest menu, popover or dialog opened. */
let latestWriter: HTMLElement | undefined

/** For a dialog that is opened from a menu or popover. */
export const writerBehindOverlay = () => latestWriter

/**
 * Whoever writes when a menu, popover or dialog opens goes on writing as soon as it closes, unless it has led them elsewhere. The
 * primitives give the focus to the trigger, and only once the panel has faded out. Where that is no part of the primitive, it is
 * named here. The answer is for a panel that leads to another page, where nobody gets the focus back.
 */
export function useReturnToWriter(open: boolean, trigger?: RefObject<HTMLElement | null>): () => void {
  const origin = useRef<HTMLElement | null>(undefined)
  useLayoutEffect(() => {
    if (!open) return
    // The panel takes the focus only after this.
    const { activeElement } = document
    if (isAtText(activeElement)) latestWriter = activeElement
    // What a menu opens belongs to whoever wrote before the menu.
    else if (!activeElement?.closest(PANEL)) latestWriter = undefined
    origin.current = latestWriter ?? trigger?.current
  }, [open, trigger])
  useEffect(() => {
    if (!open) return
    return () => {
      const isLedElsewhere = !document.activeElement?.matches(`body, ${PANEL} *, ${CLOSED_DIALOG}, ${CLOSED_DIALOG} *`)
      if (!isLedElsewhere) origin.current?.focus({ preventScroll: true })
    }
  }, [open])
  return () => (origin.current = undefined)
}

/** Makes a panel's `onCloseAutoFocus`: the trigger gets the focus only if nobody else has it by now. */
export function keepFocusOfOthers(callersHandler?: (event: Event) => void): (event: Event) => void {
  return (event) => {
    if (document.activeElement !== document.body) event.preventDefault()
    callersHandler?.(event)
  }
}
