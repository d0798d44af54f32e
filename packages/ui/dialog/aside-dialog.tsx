import { Dialog as DialogPrimitive } from 'radix-ui'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type ReactNode, type RefObject } from 'react'
import { cn } from '../cn.ts'
import { isTextField } from '../keyboard/is-text-field.ts'
import { DIALOG_LAYER_CLASS } from '../overlay/layers.ts'
import { DialogCloseButton } from './dialog.tsx'

/** So long after the last key, Tab no longer belongs to the text. */
const TYPING_REST_MS = 1000

interface AsideDialogProps {
  open: boolean
  /** For an opening that the user has asked for. */
  takesKeyboard?: boolean
  onOpenChange: (open: boolean) => void
  /** Tells a screen reader that the dialog is there, since the focus doesn't. */
  announcement: string
  /** Called when it closes and nobody else has the keyboard. */
  onFocusLost: () => void
  className?: string
  children: ReactNode
}

/**
 * A dialog that may open by itself. It stands in the corner of the page, which stays usable. Whoever types goes on typing, and reaches it
 * by the pointer, or by Tab once the typing rests.
 */
export function AsideDialog({
  open,
  takesKeyboard = false,
  onOpenChange,
  announcement,
  onFocusLost,
  className,
  children
}: AsideDialogProps) {
  const panel = useRef<HTMLDivElement>(null)
  useTabInto(panel, open)
  useLostFocus(panel, open, onFocusLost)
  const isInTheWay = useIsInTheWay(panel, open)
  return (
    <>
      <p role="status" className="sr-only">
        {open && announcement}
      </p>
      <DialogPrimitive.Root modal={false} open={open} onOpenChange={onOpenChange}>
        <DialogPrimitive.Portal>
          <DialogPrimitive.Content
            ref={panel}
            translate="no"
            data-aside-dialog
            className={cn(
              'fixed right-6 bottom-26 flex max-h-[calc(100%-10rem)] w-112 max-w-[calc(100%-3rem)] flex-col gap-4 overflow-y-auto rounded-container border bg-primary p-5 shadow-2xl outline-none animate-float',
              DIALOG_LAYER_CLASS,
              'transition-opacity',
              isInTheWay && 'opacity-10',
              className
            )}
            // The pointer takes the keyboard from nobody who types, be it in a note or in the chat.
            onMouseDown={(event) => isTextField(document.activeElement) && event.preventDefault()}
            onOpenAutoFocus={(event) => takesKeyboard || event.preventDefault()}
            onEscapeKeyDown={(event) => hasMenuAtText(panel.current) && event.preventDefault()}
            onInteractOutside={(event) => event.preventDefault()}
            onCloseAutoFocus={(event) => event.preventDefault()}
          >
            {children}
            <DialogCloseButton />
          </DialogPrimitive.Content>
        </DialogPrimitive.Portal>
      </DialogPrimitive.Root>
    </>
  )
}

/** Whether a menu is open in a text, such as that of commands. Escape is for that first. */
function hasMenuAtText(panel: HTMLElement | null): boolean {
  return isTextField(document.activeElement) && [...document.querySelectorAll('[role="listbox"]')].some((menu) => !panel?.contains(menu))
}

/** Whether somebody writes beneath the dialog, and has not turned to it since. */
function useIsInTheWay(panel: RefObject<HTMLElement | null>, isOpen: boolean): boolean {
  const [isInTheWay, setIsInTheWay] = useState(false)
  useEffect(() => {
    if (!isOpen) return undefined
    const give = () => setIsInTheWay(false)
    const look = () => setIsInTheWay((isAlready) => isAlready || coversText(panel.current))
    document.addEventListener('input', look)
    document.addEventListener('pointermove', give)
    document.addEventListener('focusin', give)
    return () => {
      document.removeEventListener('input', look)
      document.removeEventListener('pointermove', give)
      document.removeEventListener('focusin', give)
      give()
    }
  }, [panel, isOpen])
  return isInTheWay
}

/** Whether the text that has the caret runs under the dialog. */
function coversText(panel: HTMLElement | null): boolean {
  const text = getSelection()?.focusNode
  if (!panel || !(text instanceof Text)) return false
  const { left, top, bottom } = panel.getBoundingClientRect()
  const range = document.createRange()
  range.selectNodeContents(text)
  return Array.from(range.getClientRects()).some((line) => line.right > left && line.bottom > top && line.top < bottom)
}

/** The dialog still fades away when the next letter is typed. */
function useLostFocus(panel: RefObject<HTMLElement | null>, isOpen: boolean, onFocusLost: () => void): void {
  const wasOpen = useRef(false)
  const tell = useEffectEvent(onFocusLost)
  useLayoutEffect(() => {
    const focused = document.activeElement
    if (wasOpen.current && !isOpen && (focused === document.body || panel.current?.contains(focused))) tell()
    wasOpen.current = isOpen
  }, [panel, isOpen])
}

function useTabInto(panel: RefObject<HTMLElement | null>, isOpen: boolean): void {
  useEffect(() => {
    if (!isOpen) return undefined
    let lastKeyAt = performance.now()
    const onKeyDown = (event: KeyboardEvent) => {
      const isResting = event.timeStamp - lastKeyAt > TYPING_REST_MS
      lastKeyAt = event.timeStamp
      const isPlainTab = event.key === 'Tab' && !event.shiftKey && !event.ctrlKey && !event.altKey && !event.metaKey
      if (!isPlainTab || !isResting || !isTextField(document.activeElement) || panel.current?.contains(document.activeElement)) return
      event.preventDefault()
      event.stopPropagation()
      panel.current?.querySelector('button')?.focus()
    }
    document.addEventListener('keydown', onKeyDown, true)
    return () => document.removeEventListener('keydown', onKeyDown, true)
  }, [panel, isOpen])
}
