import { X } from 'lucide-react'
import { useEffect, useEffectEvent, useId, useLayoutEffect, useRef, type ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { IconButton } from '../button/icon-button.tsx'
import { cn } from '../cn.ts'
import { isTextField } from '../keyboard/is-text-field.ts'
import { DESKTOP_DOCK_LAYER_CLASS } from '../overlay/layers.ts'
import { useIsNarrowViewport } from '../window/use-is-mobile.ts'
import { DIALOG_TITLE_CLASS, DialogFooter } from './dialog.tsx'

interface AsideDialogProps {
  open: boolean
  /** For an opening that the user has asked for. */
  takesKeyboard?: boolean
  onClose: () => void
  /** The keyboard has gone back to the page, which in a small window lies under the dialog. */
  onLeave?: () => void
  title: string
  /** Called when it closes and nobody else has the keyboard. */
  onFocusLost: () => void
  children: ReactNode
  /** In sight however low the window is. */
  footer?: ReactNode
}

/** In a narrower window the dialog lies over the page, so it should not open there by itself. */
const MIN_WIDTH_FOR_BOTH_PX = 1024

/** Whether the window has room for a dialog beside the page. */
export const useHasRoomAside = () => !useIsNarrowViewport(MIN_WIDTH_FOR_BOTH_PX)

/**
 * A dialog that may open by itself. It stands at the right edge of the page, which makes room for it: see `data-aside-dialog`.
 * Whoever types there goes on typing, and no key of theirs leads here. Tab comes by after the page.
 */
export function AsideDialog({ open, onFocusLost, ...panel }: AsideDialogProps) {
  const hasRoom = useHasRoomAside()
  const wasOpen = useRef(false)
  const tellFocusLost = useEffectEvent(onFocusLost)
  useLayoutEffect(() => {
    if (wasOpen.current && !open && document.activeElement === document.body) tellFocusLost()
    wasOpen.current = open
  }, [open])
  return open && createPortal(<Panel {...panel} hasRoom={hasRoom} />, document.body)
}

/** Keeps the room of a dialog that is about to open by itself, so that nothing moves when it does. */
export const RoomAside = () => useHasRoomAside() && <div hidden data-aside-dialog="beside-page" />

type PanelProps = Omit<AsideDialogProps, 'open' | 'onFocusLost'> & { hasRoom: boolean }

function Panel({ takesKeyboard = false, onClose, onLeave, title, children, footer, hasRoom }: PanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  const titleId = useId()
  useEffect(() => {
    if (takesKeyboard) panel.current?.querySelector('button')?.focus()
  }, [takesKeyboard])
  const leave = useEffectEvent((event: FocusEvent) => !panel.current?.contains(event.target as Node) && onLeave?.())
  useEffect(() => {
    const watch = (event: FocusEvent) => leave(event)
    document.addEventListener('focusin', watch)
    return () => document.removeEventListener('focusin', watch)
  }, [])
  return (
    <div
      ref={panel}
      role="dialog"
      aria-labelledby={titleId}
      translate="no"
      data-state="open"
      data-aside-dialog={hasRoom ? 'beside-page' : 'over-page'}
      className={cn(
        'fixed flex flex-col gap-4 rounded-container border bg-primary py-5 dark:border-light',
        hasRoom ? 'shadow-xs' : 'shadow-2xl',
        DESKTOP_DOCK_LAYER_CLASS
      )}
      // The pointer takes the keyboard from nobody who types, be it in a note or in the chat.
      onMouseDown={(event) => isTextField(document.activeElement) && event.preventDefault()}
      onKeyDown={(event) => event.key === 'Escape' && !event.defaultPrevented && onClose()}
    >
      <h2 id={titleId} className={cn('px-5', DIALOG_TITLE_CLASS)}>
        {title}
      </h2>
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-5">{children}</div>
      {footer && <DialogFooter className="px-5">{footer}</DialogFooter>}
      <IconButton
        variant="ghost"
        size="md"
        icon={X}
        aria-label={translate('shared:actions.close', 'Close')}
        onClick={onClose}
        className="absolute top-3 right-4"
      />
    </div>
  )
}
