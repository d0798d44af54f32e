import { useCallback, useRef } from 'react'
import { writerBehindOverlay } from './use-return-to-writer.ts'

interface ReturningFocus {
  /** Notes where the focus is. The dialog calls it as it opens, before it takes the focus. */
  rememberFocus: () => void
  /** For the dialog's `onCloseAutoFocus`. */
  returnFocus: (event: Event) => void
}

/** Gives the focus back to where it was before a dialog opened. The primitive does so only for dialogs that have a trigger. */
export function useReturningFocus(): ReturningFocus {
  const origin = useRef<HTMLElement>(null)
  const rememberFocus = useCallback(() => {
    origin.current = findOrigin()
  }, [])
  const returnFocus = (event: Event) => {
    // Somebody else may have it by now.
    if (document.activeElement === document.body) {
      if (!origin.current?.isConnected) return
      origin.current.focus()
    }
    event.preventDefault()
  }
  return { rememberFocus, returnFocus }
}

/** The focused element; in a menu or popover, which closes now, whoever wrote when that opened, or its trigger. */
function findOrigin(): HTMLElement | null {
  const focused = document.activeElement
  const panel = focused?.closest('[data-radix-popper-content-wrapper] > [id]')
  const trigger =
    panel &&
    (document.querySelector(`[aria-controls="${CSS.escape(panel.id)}"]`) ??
      // A menu that an entry has closed is no longer controlled by its trigger, but still named after it.
      document.getElementById(panel.getAttribute('aria-labelledby') ?? ''))
  const origin = (panel && writerBehindOverlay()) ?? trigger ?? focused
  return origin instanceof HTMLElement && origin !== document.body ? origin : null
}
