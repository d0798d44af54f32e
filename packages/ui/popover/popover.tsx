import { Popover as PopoverPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { ErrorBoundary } from '../error-boundary/error-boundary.tsx'
import { PORTALLED_OVERLAY_LAYER_CLASS } from '../overlay/layers.ts'
import { getOverlayPortalContainer } from '../overlay/overlay-portal-container.ts'
import { useDismissibleOverlayRoot, type DismissibleOverlayOptions } from '../overlay/transient-overlays.ts'
import { keepFocusOfOthers } from '../overlay/use-return-to-writer.ts'

export const PopoverPortal = PopoverPrimitive.Portal

/** Like a menu's trigger, it takes the focus from nobody when it is pressed. */
export function PopoverTrigger({ onMouseDown, ...props }: ComponentProps<typeof PopoverPrimitive.Trigger>) {
  return (
    <PopoverPrimitive.Trigger
      onMouseDown={(event) => {
        onMouseDown?.(event)
        event.preventDefault()
      }}
      {...props}
    />
  )
}

/** A panel that opens beside its trigger. A dialog that opens closes it. */
export function Popover({
  open,
  defaultOpen,
  onOpenChange,
  dismissOnDialogOpen,
  ...props
}: ComponentProps<typeof PopoverPrimitive.Root> & DismissibleOverlayOptions) {
  const root = useDismissibleOverlayRoot({ open, defaultOpen, onOpenChange, dismissOnDialogOpen })
  return <PopoverPrimitive.Root {...props} {...root} />
}

export interface PopoverContentProps extends ComponentProps<typeof PopoverPrimitive.Content> {
  /** False draws the panel in place. */
  usePortal?: boolean
  /** The element to draw into; null is the body. Left out, the overlay rules choose. */
  portalContainer?: HTMLElement | null
}

export function PopoverContent({
  align = 'center',
  sideOffset = 4,
  collisionPadding = 8,
  usePortal = true,
  portalContainer = getOverlayPortalContainer(),
  className,
  onCloseAutoFocus,
  onWheel,
  children,
  ...props
}: PopoverContentProps) {
  const content = (
    <PopoverPrimitive.Content
      align={align}
      sideOffset={sideOffset}
      collisionPadding={collisionPadding}
      onCloseAutoFocus={keepFocusOfOthers(onCloseAutoFocus)}
      onWheel={(event) => {
        event.stopPropagation()
        onWheel?.(event)
      }}
      className={cn(
        'w-72 rounded-container border bg-overlay p-4 text-primary shadow-lg outline-none animate-float',
        PORTALLED_OVERLAY_LAYER_CLASS,
        className
      )}
      {...props}
    >
      <ErrorBoundary component="PopoverContent">{children}</ErrorBoundary>
    </PopoverPrimitive.Content>
  )
  return usePortal ? <PopoverPrimitive.Portal container={portalContainer}>{content}</PopoverPrimitive.Portal> : content
}
