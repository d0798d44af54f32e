/*
 * Builds a styled modal question on the Radix alert dialog. The root passes its open state through
 * an overlay hook, and the content brings its own portal and backdrop, so a caller places just the
 * content inside the root. The content also notes the focus when it opens and hands it back when
 * it closes. The remaining parts are Radix elements or plain boxes with default classes, to which
 * a caller's `className` is added last.
 */
import { AlertDialog as AlertDialogPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { buttonVariants } from '../button/button-variants.ts'
import { cn } from '../cn.ts'
import { DIALOG_LAYER_CLASS } from '../overlay/layers.ts'
import { OpensOverOverlays } from '../overlay/opens-over-overlays.tsx'
import { useDismissibleOverlayRoot } from '../overlay/transient-overlays.ts'
import { useReturningFocus } from '../overlay/use-returning-focus.ts'

/** Asks for an explicit yes. Its owner opens it; Cancel, the action and Escape close it, a click beside it doesn't. */
export function AlertDialog({ open, defaultOpen, onOpenChange, ...props }: ComponentProps<typeof AlertDialogPrimitive.Root>) {
  // The three state props are taken out of `props` and come back through `root`, which is spread
  // last so that nothing overrides what the hook returns.
  const root = useDismissibleOverlayRoot({ open, defaultOpen, onOpenChange, dismissOnDialogOpen: false })
  return <AlertDialogPrimitive.Root {...props} {...root} />
}

export const AlertDialogPortal = AlertDialogPrimitive.Portal

export function AlertDialogOverlay({ className, ...props }: ComponentProps<typeof AlertDialogPrimitive.Overlay>) {
  return (
    <AlertDialogPrimitive.Overlay
      data-testid="alert-dialog-overlay"
      className={cn('fixed inset-0 bg-(--overlay) animate-fade', DIALOG_LAYER_CLASS, className)}
      {...props}
    />
  )
}

export function AlertDialogContent({
  overlayClassName,
  className,
  children,
  ...props
}: ComponentProps<typeof AlertDialogPrimitive.Content> & { overlayClassName?: string }) {
  // The two belong together: `rememberFocus` runs through `OpensOverOverlays`, `returnFocus` when
  // Radix is about to move the focus on closing. A caller's own `onCloseAutoFocus` comes later in
  // the spread and replaces `returnFocus`.
  const { rememberFocus, returnFocus } = useReturningFocus()
  return (
    <AlertDialogPortal>
      <AlertDialogOverlay className={overlayClassName} />
      <AlertDialogPrimitive.Content
        className={cn(
          'fixed top-1/2 left-1/2 grid w-full max-w-lg -translate-1/2 gap-4 border bg-primary p-6 shadow-2xl outline-none animate-zoom sm:rounded-container',
          DIALOG_LAYER_CLASS,
          className
        )}
        onCloseAutoFocus={returnFocus}
        {...props}
      >
        <OpensOverOverlays onOpen={rememberFocus} />
        {children}
      </AlertDialogPrimitive.Content>
    </AlertDialogPortal>
  )
}

export function AlertDialogHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-2 text-start', className)} {...props} />
}

export function AlertDialogFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-wrap justify-end gap-2', className)} {...props} />
}

export function AlertDialogTitle({ className, ...props }: ComponentProps<typeof AlertDialogPrimitive.Title>) {
  return <AlertDialogPrimitive.Title className={cn('text-x-large font-medium', className)} {...props} />
}

export function AlertDialogDescription({ className, ...props }: ComponentProps<typeof AlertDialogPrimitive.Description>) {
  return <AlertDialogPrimitive.Description className={cn('text-table-cell font-normal text-secondary', className)} {...props} />
}

/**
 * A click also closes the dialog, so `ConfirmationDialog`, which stays open while its action runs,
 * uses a plain `Button` instead.
 */
export function AlertDialogAction({ className, ...props }: ComponentProps<typeof AlertDialogPrimitive.Action>) {
  return <AlertDialogPrimitive.Action className={cn(buttonVariants(), className)} {...props} />
}

/**
 * Radix puts the focus here on opening, so an Enter pressed at once cancels.
 */
export function AlertDialogCancel({ className, ...props }: ComponentProps<typeof AlertDialogPrimitive.Cancel>) {
  return <AlertDialogPrimitive.Cancel className={cn(buttonVariants({ variant: 'ghost' }), className)} {...props} />
}
