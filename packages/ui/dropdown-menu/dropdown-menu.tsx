/*
 * Styles the Radix dropdown menu and connects it to the shared overlay helpers. The root passes
 * its open state through useDismissibleOverlayRoot, and both the menu and its submenus are drawn
 * in a portal in the common overlay container. The kinds of row share one base class and differ in
 * the side on which they keep room for an indicator. Radix holds the checked state and the
 * keyboard movement, so the code here adds looks, tooltips and the handling of focus on close.
 */
import { Check, ChevronRight, Circle } from 'lucide-react'
import { DropdownMenu as MenuPrimitive } from 'radix-ui'
import type { ComponentProps, ReactNode } from 'react'
import { cn } from '../cn.ts'
import { PORTALLED_OVERLAY_LAYER_CLASS } from '../overlay/layers.ts'
import { getOverlayPortalContainer } from '../overlay/overlay-portal-container.ts'
import { useDismissibleOverlayRoot, type DismissibleOverlayOptions } from '../overlay/transient-overlays.ts'
import { keepFocusOfOthers } from '../overlay/use-return-to-writer.ts'
import { Tooltip, TooltipContent, TooltipTrigger } from '../tooltip/tooltip.tsx'

/**
 * Radix measures the height left in the window and sets it as this variable, so a long menu
 * scrolls instead of running off the edge.
 */
const PANEL = cn(
  'max-h-(--radix-dropdown-menu-content-available-height) min-w-32 overflow-x-hidden overflow-y-auto rounded-container border bg-overlay p-1 text-primary shadow-lg animate-float',
  PORTALLED_OVERLAY_LAYER_CLASS
)
/**
 * The highlight follows focus, not hover, because Radix focuses the row under the pointer. Pointer
 * and arrow keys therefore share one highlight. The relative position is what the indicators are
 * placed against.
 */
const ROW =
  'relative flex items-center rounded-control py-1.5 text-small outline-none select-none focus:bg-toggle-hover data-disabled:pointer-events-none data-disabled:opacity-50 [&_svg]:size-4 [&_svg]:shrink-0'
const INDICATOR = 'absolute flex size-3.5 items-center justify-center'

export const DropdownMenuTrigger = MenuPrimitive.Trigger
export const DropdownMenuRadioGroup = MenuPrimitive.RadioGroup
export const DropdownMenuSub = MenuPrimitive.Sub

/** A menu that opens from its trigger. A dialog that opens closes it. */
export function DropdownMenu({
  open,
  defaultOpen,
  onOpenChange,
  dismissOnDialogOpen,
  ...props
}: ComponentProps<typeof MenuPrimitive.Root> & DismissibleOverlayOptions) {
  // Here the caller may choose dismissOnDialogOpen; left out, it reaches the hook as undefined.
  // The hook's result is spread last and wins over props.
  const root = useDismissibleOverlayRoot({ open, defaultOpen, onOpenChange, dismissOnDialogOpen })
  return <MenuPrimitive.Root {...props} {...root} />
}

export function DropdownMenuContent({
  sideOffset = 4,
  className,
  onCloseAutoFocus,
  ...props
}: ComponentProps<typeof MenuPrimitive.Content>) {
  // The caller's onCloseAutoFocus is taken out of props so that keepFocusOfOthers wraps it. Left
  // in, the later spread would replace the wrapped handler.
  return (
    <MenuPrimitive.Portal container={getOverlayPortalContainer()}>
      <MenuPrimitive.Content
        sideOffset={sideOffset}
        className={cn(PANEL, className)}
        onCloseAutoFocus={keepFocusOfOthers(onCloseAutoFocus)}
        {...props}
      />
    </MenuPrimitive.Portal>
  )
}

interface Inset {
  /** Lines the row up with rows that carry an indicator. */
  inset?: boolean
}

export function DropdownMenuSubTrigger({ inset, className, children, ...props }: ComponentProps<typeof MenuPrimitive.SubTrigger> & Inset) {
  return (
    <MenuPrimitive.SubTrigger
      className={cn(ROW, 'cursor-default gap-2 px-2 data-[state=open]:bg-toggle-hover', inset && 'pl-8', className)}
      {...props}
    >
      {children}
      <ChevronRight aria-hidden className="ml-auto" />
    </MenuPrimitive.SubTrigger>
  )
}

/**
 * Has a portal of its own, since inside the parent panel its overflow would clip the submenu.
 */
export function DropdownMenuSubContent({ className, ...props }: ComponentProps<typeof MenuPrimitive.SubContent>) {
  return (
    <MenuPrimitive.Portal container={getOverlayPortalContainer()}>
      <MenuPrimitive.SubContent className={cn(PANEL, className)} {...props} />
    </MenuPrimitive.Portal>
  )
}

export interface DropdownMenuItemProps extends ComponentProps<typeof MenuPrimitive.Item>, Inset {
  /** Explains the item on hover, also while it is disabled. */
  tooltipContent?: ReactNode
}

/**
 * disabled stays in props on purpose: it goes to the Radix item and also decides what the tooltip
 * hangs on.
 */
export function DropdownMenuItem({ inset, tooltipContent, className, ...props }: DropdownMenuItemProps) {
  const row = (
    <MenuPrimitive.Item className={cn(ROW, 'cursor-pointer gap-2 px-2 transition-colors', inset && 'pl-8', className)} {...props} />
  )
  // Empty content, such as null or an empty string, gives the bare row without a tooltip around
  // it.
  if (!tooltipContent) return row
  return (
    <Tooltip>
      {/* A disabled row takes no pointer events, so something around it has to. */}
      <TooltipTrigger asChild>{props.disabled ? <div>{row}</div> : row}</TooltipTrigger>
      <TooltipContent>
        <p>{tooltipContent}</p>
      </TooltipContent>
    </Tooltip>
  )
}

/**
 * ItemIndicator renders its mark only while the item is checked. The span around it is positioned
 * absolutely, so the label does not shift when the mark appears.
 */
export function DropdownMenuCheckboxItem({ className, children, ...props }: ComponentProps<typeof MenuPrimitive.CheckboxItem>) {
  return (
    <MenuPrimitive.CheckboxItem className={cn(ROW, 'cursor-default pr-2 pl-8', className)} {...props}>
      <span className={cn(INDICATOR, 'left-2')}>
        <MenuPrimitive.ItemIndicator>
          <Check aria-hidden />
        </MenuPrimitive.ItemIndicator>
      </span>
      {children}
    </MenuPrimitive.CheckboxItem>
  )
}

export interface DropdownMenuRadioItemProps extends ComponentProps<typeof MenuPrimitive.RadioItem> {
  /** A dot before the label, or a check mark after it. */
  indicator?: 'dot' | 'check'
}

export function DropdownMenuRadioItem({ indicator = 'dot', className, children, ...props }: DropdownMenuRadioItemProps) {
  // The side with the indicator gets the wide padding. For a dot, the indicator runs from 0.5rem
  // to 1.375rem and the label starts at 2rem; for a check mark the same holds from the right.
  const isDot = indicator === 'dot'
  return (
    <MenuPrimitive.RadioItem className={cn(ROW, 'cursor-default', isDot ? 'pr-2 pl-8' : 'pr-8 pl-2', className)} {...props}>
      <span className={cn(INDICATOR, isDot ? 'left-2' : 'right-2')}>
        <MenuPrimitive.ItemIndicator>
          {isDot ? <Circle aria-hidden className="size-2! fill-current" /> : <Check aria-hidden />}
        </MenuPrimitive.ItemIndicator>
      </span>
      {children}
    </MenuPrimitive.RadioItem>
  )
}

export function DropdownMenuLabel({ inset, className, ...props }: ComponentProps<typeof MenuPrimitive.Label> & Inset) {
  return <MenuPrimitive.Label className={cn('px-2 py-1.5 text-small font-medium', inset && 'pl-8', className)} {...props} />
}

/**
 * The negative side margin cancels the panel's padding, so the line reaches from edge to edge.
 */
export function DropdownMenuSeparator({ className, ...props }: ComponentProps<typeof MenuPrimitive.Separator>) {
  return <MenuPrimitive.Separator className={cn('-mx-1 my-1 h-px bg-(--border-default)', className)} {...props} />
}
