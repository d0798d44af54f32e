import { useEffect, useLayoutEffect, useRef } from 'react'
import { isTextField } from '../keyboard/is-text-field.ts'

/** Who wrote when the latest menu or popover opened. */
let latestWriter: HTMLElement | undefined

/** For a dialog that is opened from a menu or popover. */
export const writerBehindOverlay = () => latestWriter

/**
 * Whoever writes when a menu or popover opens goes on writing as soon as it closes, unless it has led them elsewhere. The primitives
 * give the focus to the trigger, and only once the panel has faded out.
 */
export function useReturnToWriter(open: boolean): void {
  const writer = useRef<HTMLElement>(undefined)
  useLayoutEffect(() => {
    if (!open) return
    // The panel takes the focus only after this.
    const { activeElement } = document
    writer.current = activeElement instanceof HTMLElement && isTextField(activeElement) ? activeElement : undefined
    latestWriter = writer.current
  }, [open])
  useEffect(() => {
    if (!open) return
    return () => {
      const isLedElsewhere = !document.activeElement?.matches('body, [data-radix-popper-content-wrapper] *')
      if (!isLedElsewhere) writer.current?.focus({ preventScroll: true })
    }
  }, [open])
}

/** For a panel's `onCloseAutoFocus`: the trigger gets the focus only if nobody else has it by now. */
export function keepFocusOfOthers(event: Event): void {
  if (document.activeElement !== document.body) event.preventDefault()
}
