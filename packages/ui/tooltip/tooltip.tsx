import { Slot, Tooltip as TooltipPrimitive } from 'radix-ui'
import { createContext, useContext, type ComponentProps, type FocusEvent, type MouseEvent, type PointerEvent } from 'react'
import { cn } from '../cn.ts'
import { PORTALLED_OVERLAY_LAYER_CLASS } from '../overlay/layers.ts'
import { getOverlayPortalContainer } from '../overlay/overlay-portal-container.ts'

const DisableFocusOpen = createContext(false)

/** Every tooltip needs one above it. It sets the delay, and with `disableFocusOpen` tooltips open on hover only. */
export function TooltipProvider({
  disableFocusOpen,
  ...props
}: ComponentProps<typeof TooltipPrimitive.Provider> & { disableFocusOpen?: boolean }) {
  const inherited = useContext(DisableFocusOpen)
  return (
    <DisableFocusOpen value={disableFocusOpen ?? inherited}>
      <TooltipPrimitive.Provider {...props} />
    </DisableFocusOpen>
  )
}

export const Tooltip = TooltipPrimitive.Root

/** What the tooltip explains: with `asChild` the single child itself, else a button around the children. */
export function TooltipTrigger({ asChild, children, ...props }: ComponentProps<typeof TooltipPrimitive.Trigger>) {
  return (
    <TooltipPrimitive.Trigger asChild {...props}>
      <TriggerElement asChild={asChild} callersOnFocus={props.onFocus}>
        {children}
      </TriggerElement>
    </TooltipPrimitive.Trigger>
  )
}

/** Whether a press leads nowhere, since what was pressed is off or only tells something. Whoever presses it wants to know more, so its tooltip stays. */
function isIdle(pressed: EventTarget | null): boolean {
  return (
    pressed instanceof Element && pressed.closest('button, [role="status"]')?.matches('[aria-disabled="true"], [role="status"]') === true
  )
}

/** Takes the primitive's handlers, without those that would get in the way of the control that the tooltip explains. */
function TriggerElement({
  asChild,
  callersOnFocus,
  onFocus,
  onPointerDown,
  onClick,
  // The tooltip's state would hide the control's own, such as a switch's "checked".
  'data-state': _tooltipState,
  ...props
}: ComponentProps<'button'> & {
  asChild: boolean | undefined
  callersOnFocus: ComponentProps<'button'>['onFocus']
  'data-state'?: string
}) {
  const disableFocusOpen = useContext(DisableFocusOpen)
  const handlers = {
    onFocus: disableFocusOpen ? callersOnFocus : onFocus,
    onClick: (event: MouseEvent<HTMLButtonElement>) => !isIdle(event.currentTarget) && onClick?.(event),
    onPointerDown(event: PointerEvent<HTMLButtonElement>) {
      if (isIdle(event.currentTarget)) return
      onPointerDown?.(event)
      // A menu's button has taken the press for itself, and its tooltip, or one that is about to open, would stay beside the menu.
      props.onBlur?.(new Event('blur') as unknown as FocusEvent<HTMLButtonElement>)
    }
  }
  return asChild ? <Slot.Root {...props} {...handlers} /> : <button type="button" {...props} {...handlers} />
}

export function TooltipContent({
  sideOffset = 4,
  usePortal = true,
  className,
  ...props
}: ComponentProps<typeof TooltipPrimitive.Content> & { usePortal?: boolean }) {
  const content = (
    <TooltipPrimitive.Content
      sideOffset={sideOffset}
      collisionPadding={8}
      onPointerDownOutside={(event) => isIdle(event.target) && event.preventDefault()}
      className={cn(
        'max-w-72 overflow-hidden rounded-md bg-button-default-default px-3 py-1.5 text-x-small text-inverse animate-float',
        PORTALLED_OVERLAY_LAYER_CLASS,
        className
      )}
      {...props}
    />
  )
  return usePortal ? <TooltipPrimitive.Portal container={getOverlayPortalContainer()}>{content}</TooltipPrimitive.Portal> : content
}
