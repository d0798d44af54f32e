/*
 * Wraps the Radix dialog so that its open state, focus and stacking go through the shared overlay
 * helpers. The root gets its state from useDismissibleOverlayRoot. Inside it, DialogContent draws
 * the dimmed backdrop and then the panel, and ties the panel's opening and closing to one focus
 * helper. Title and description need a Radix root around them, while header and footer are plain
 * divs that also work elsewhere.
 */
import { translate } from '#packages/i18n/index.ts'
import { X } from 'lucide-react'
import { Dialog as DialogPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { FOCUS_RING } from '../focus-ring.ts'
import { DIALOG_LAYER_CLASS } from '../overlay/layers.ts'
import { OpensOverOverlays } from '../overlay/opens-over-overlays.tsx'
import { useDismissibleOverlayRoot } from '../overlay/transient-overlays.ts'
import { useReturningFocus } from '../overlay/use-returning-focus.ts'

export function Dialog({ open, defaultOpen, onOpenChange, ...props }: ComponentProps<typeof DialogPrimitive.Root>) {
  // The three state props are taken out of props and handed to the hook. Its result is spread
  // last, so it wins over anything of the same name.
  const root = useDismissibleOverlayRoot({ open, defaultOpen, onOpenChange, dismissOnDialogOpen: false })
  return <DialogPrimitive.Root {...props} {...root} />
}

export const DialogTrigger = DialogPrimitive.Trigger
export const DialogPortal = DialogPrimitive.Portal
export const DialogClose = DialogPrimitive.Close

/** Dims the page behind a dialog. */
export function DialogOverlay({ className, ...props }: ComponentProps<typeof DialogPrimitive.Overlay>) {
  return (
    <DialogPrimitive.Overlay
      data-testid="dialog-overlay"
      className={cn('fixed inset-0 bg-(--overlay) animate-fade', DIALOG_LAYER_CLASS, className)}
      {...props}
    />
  )
}

export interface DialogContentProps extends ComponentProps<typeof DialogPrimitive.Content> {
  hideCloseButton?: boolean
  /** Dims the close button. It still asks to close, so that the owner can say why not. */
  closeButtonMuted?: boolean
  /**
   * Leaves out only the backdrop element. Whether the dialog is modal is still decided on the
   * root.
   */
  hideOverlay?: boolean
  overlayClassName?: string
  usePortal?: boolean
}

/** The dialog's panel, in the middle of the window. It is as wide as the caller's `max-w-` says. */
export function DialogContent({
  hideCloseButton = false,
  closeButtonMuted = false,
  hideOverlay = false,
  overlayClassName,
  usePortal = true,
  className,
  children,
  onInteractOutside,
  ...props
}: DialogContentProps) {
  // Both functions come from one call and belong together: the first runs when OpensOverOverlays
  // reports the opening, the second when Radix is about to move focus on closing. A caller's own
  // onCloseAutoFocus is spread later and replaces returnFocus.
  const { rememberFocus, returnFocus } = useReturningFocus()
  // Backdrop and panel share a layer class, so their order here matters: the later one, the panel,
  // is painted on top.
  const dialog = (
    <>
      {!hideOverlay && <DialogOverlay className={overlayClassName} />}
      <DialogPrimitive.Content
        translate="no"
        className={cn(
          'fixed top-1/2 left-1/2 grid max-h-[calc(100%-2rem)] w-full -translate-1/2 gap-4 overflow-y-auto rounded-container border bg-primary p-6 shadow-2xl outline-none animate-zoom',
          DIALOG_LAYER_CLASS,
          className
        )}
        onInteractOutside={(event) => {
          // A toast lies over the dialog. Its buttons are no way out.
          if (event.target instanceof Element && event.target.closest('[data-sonner-toaster]')) event.preventDefault()
          // The caller's handler runs for toasts too, after preventDefault, so it can tell them by
          // event.defaultPrevented.
          onInteractOutside?.(event)
        }}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <OpensOverOverlays onOpen={rememberFocus} />
        {children}
        {!hideCloseButton && <CloseButton isMuted={closeButtonMuted} />}
      </DialogPrimitive.Content>
    </>
  )
  // Without the portal the dialog stays where it is rendered, and an ancestor with a transform
  // then becomes the frame for its fixed position.
  return usePortal ? <DialogPortal>{dialog}</DialogPortal> : dialog
}

function CloseButton({ isMuted }: { isMuted: boolean }) {
  // aria-disabled only announces the muted state and, unlike disabled, lets the click through. The
  // undefined leaves the attribute out altogether when the button is not muted.
  return (
    <DialogPrimitive.Close
      aria-disabled={isMuted || undefined}
      className={cn(
        'absolute top-4 right-4 flex size-7 items-center justify-center rounded-sm transition-opacity',
        FOCUS_RING,
        isMuted ? 'cursor-not-allowed opacity-30' : 'opacity-70 hover:bg-toggle-hover hover:opacity-100'
      )}
    >
      <X aria-hidden className="size-4" />
      <span className="sr-only">{translate('shared:actions.close', 'Close')}</span>
    </DialogPrimitive.Close>
  )
}

export function DialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1.5 text-start', className)} {...props} />
}

export function DialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-wrap justify-end gap-2', className)} {...props} />
}

/**
 * Exported because AsideDialog has no Radix root and puts this class on a plain heading.
 */
export const DIALOG_TITLE_CLASS = 'text-x-large leading-none font-medium tracking-tight'

/**
 * Radix names the panel by this title for screen readers, so a dialog without a visible heading
 * still needs one.
 */
export function DialogTitle({ className, ...props }: ComponentProps<typeof DialogPrimitive.Title>) {
  return <DialogPrimitive.Title className={cn(DIALOG_TITLE_CLASS, className)} {...props} />
}

export function DialogDescription({ className, ...props }: ComponentProps<typeof DialogPrimitive.Description>) {
  return <DialogPrimitive.Description className={cn('text-table-cell font-normal text-secondary', className)} {...props} />
}
