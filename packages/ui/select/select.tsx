/*
 * Wraps the parts of the Radix select in the kit's looks and overlay rules. The root hands its
 * open state to the shared overlay hook, the trigger shows the value, and the content is drawn
 * through a portal with scroll buttons around the items. The parts find each other through Radix's
 * context, so they have to be rendered inside the same root.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Check, ChevronDown, ChevronUp } from 'lucide-react'
import { Select as SelectPrimitive } from 'radix-ui'
import { memo, type ComponentProps, type ReactNode } from 'react'
import { cn } from '../cn.ts'
import { PORTALLED_OVERLAY_LAYER_CLASS } from '../overlay/layers.ts'
import { getOverlayPortalContainer } from '../overlay/overlay-portal-container.ts'
import { useDismissibleOverlayRoot } from '../overlay/transient-overlays.ts'
import { keepFocusOfOthers } from '../overlay/use-return-to-writer.ts'

export const SelectGroup = SelectPrimitive.Group
export const SelectValue = SelectPrimitive.Value

/** One value out of a list. A dialog that opens closes the list. */
export function Select({
  open,
  defaultOpen,
  onOpenChange,
  dismissOnDialogOpen,
  ...props
}: ComponentProps<typeof SelectPrimitive.Root> & { dismissOnDialogOpen?: boolean }) {
  // The four open-state props are taken out of the rest, so they reach Radix only by way of this
  // hook. Its result is spread last and wins over a prop of the same name.
  const root = useDismissibleOverlayRoot({ open, defaultOpen, onOpenChange, dismissOnDialogOpen })
  return <SelectPrimitive.Root {...props} {...root} />
}

/**
 * The line clamp applies to spans directly inside the trigger, so a long value is cut after one
 * line and does not make the trigger taller.
 */
const triggerVariants = cva(
  [
    'flex w-full items-center justify-between gap-2 rounded-control font-normal whitespace-nowrap outline-none',
    'data-placeholder:text-secondary disabled:cursor-not-allowed disabled:opacity-50 [&>span]:line-clamp-1'
  ],
  {
    variants: {
      variant: {
        default: 'border border-input-border-default bg-transparent shadow-xs focus:border-focus',
        ghost: 'gap-3 border-none shadow-none focus-visible:bg-toggle-hover'
      },
      size: {
        default: 'h-8 px-3 py-1.5 text-table-cell',
        sm: 'h-7 px-2.5 py-1 text-control',
        xs: 'h-6 px-2 py-1 text-control',
        lg: 'h-9 px-3 py-1.5 text-table-cell'
      }
    },
    defaultVariants: { variant: 'default', size: 'default' }
  }
)

export interface SelectTriggerProps extends ComponentProps<typeof SelectPrimitive.Trigger>, VariantProps<typeof triggerVariants> {
  /** Takes the chevron's place. */
  icon?: ReactNode
  /**
   * Hides whatever stands in that place, a custom icon as well as the chevron.
   */
  hideCaretSortIcon?: boolean
}

export function SelectTrigger({
  variant,
  size,
  icon = <ChevronDown aria-hidden className="size-4 shrink-0 opacity-50" />,
  hideCaretSortIcon = false,
  className,
  children,
  ...props
}: SelectTriggerProps) {
  // With asChild, Radix merges its own props into the icon and adds no element around it, so the
  // icon has to be a single element that accepts props.
  return (
    <SelectPrimitive.Trigger className={cn(triggerVariants({ variant, size }), className)} {...props}>
      {children}
      {!hideCaretSortIcon && <SelectPrimitive.Icon asChild>{icon}</SelectPrimitive.Icon>}
    </SelectPrimitive.Trigger>
  )
}

/**
 * Radix mounts this button only while there is more of the list above, so it takes no room at the
 * top of the scroll.
 */
export function SelectScrollUpButton({ className, ...props }: ComponentProps<typeof SelectPrimitive.ScrollUpButton>) {
  return (
    <SelectPrimitive.ScrollUpButton className={cn('flex items-center justify-center py-1', className)} {...props}>
      <ChevronUp aria-hidden className="size-4" />
    </SelectPrimitive.ScrollUpButton>
  )
}

/**
 * The counterpart at the lower end, which goes away once the last item is in view.
 */
export function SelectScrollDownButton({ className, ...props }: ComponentProps<typeof SelectPrimitive.ScrollDownButton>) {
  return (
    <SelectPrimitive.ScrollDownButton className={cn('flex items-center justify-center py-1', className)} {...props}>
      <ChevronDown aria-hidden className="size-4" />
    </SelectPrimitive.ScrollDownButton>
  )
}

export function SelectContent({
  position = 'popper',
  sideOffset = 4,
  className,
  onCloseAutoFocus,
  children,
  ...props
}: ComponentProps<typeof SelectPrimitive.Content>) {
  // Radix sets the two size variables used below only in popper position, so the classes that read
  // them are left out when the list is aligned with the chosen item.
  const isBesideTrigger = position === 'popper'
  // In popper position the height is the smaller of 24rem and the room left: at 16px to the rem,
  // 300px of room gives 300px and 600px gives 384px. The width is at least the trigger's, but
  // never under 8rem: a 200px trigger gives 200px, a 90px one 128px. The close handler is taken
  // out of the props so that the wrapped one is not overwritten by the spread.
  return (
    <SelectPrimitive.Portal container={getOverlayPortalContainer()}>
      <SelectPrimitive.Content
        position={position}
        sideOffset={sideOffset}
        className={cn(
          'relative min-w-32 overflow-hidden rounded-container border bg-overlay text-primary shadow-lg animate-float',
          isBesideTrigger &&
            'max-h-[min(24rem,var(--radix-select-content-available-height))] min-w-[max(8rem,var(--radix-select-trigger-width))]',
          PORTALLED_OVERLAY_LAYER_CLASS,
          className
        )}
        onCloseAutoFocus={keepFocusOfOthers(onCloseAutoFocus)}
        {...props}
      >
        <SelectScrollUpButton />
        <SelectPrimitive.Viewport className="p-1">{children}</SelectPrimitive.Viewport>
        <SelectScrollDownButton />
      </SelectPrimitive.Content>
    </SelectPrimitive.Portal>
  )
}

/**
 * Radix throws when a label is rendered outside a SelectGroup, since the group supplies the id
 * that ties the two together.
 */
export function SelectLabel({ className, ...props }: ComponentProps<typeof SelectPrimitive.Label>) {
  return <SelectPrimitive.Label className={cn('px-2 py-1.5 text-table-cell font-medium', className)} {...props} />
}

/**
 * The memo below compares props shallowly. Equal strings pass, but an element written inline is a
 * new object on each render and makes the item redraw.
 */
export interface SelectItemProps extends ComponentProps<typeof SelectPrimitive.Item> {
  /** A second line under the label. */
  description?: ReactNode
  /** Stands at the end of the label's line. */
  endAdornment?: ReactNode
}

/** Long lists redraw on every keystroke elsewhere on the page, so an item redraws only when it changes. */
export const SelectItem = memo(function SelectItem({ description, endAdornment, className, children, ...props }: SelectItemProps) {
  // Radix copies what is inside ItemText into the trigger when the item is chosen. The description
  // and the adornment stay outside it, so they show only in the list.
  const label = <SelectPrimitive.ItemText>{children}</SelectPrimitive.ItemText>
  return (
    <SelectPrimitive.Item
      className={cn(
        'relative flex w-full cursor-default items-center rounded-control py-1.5 pr-8 pl-2 text-table-cell outline-none select-none',
        'focus:bg-toggle-hover focus:text-primary data-disabled:pointer-events-none data-disabled:opacity-50',
        className
      )}
      {...props}
    >
      {description || endAdornment ? (
        <span className="flex min-w-0 flex-1 flex-col gap-0.5">
          <span className="flex items-center justify-between gap-2">
            {label}
            {endAdornment}
          </span>
          {description && <span className="text-x-small text-secondary">{description}</span>}
        </span>
      ) : (
        label
      )}
      <SelectPrimitive.ItemIndicator className="absolute right-2 flex items-center">
        <Check aria-hidden className="size-4" />
      </SelectPrimitive.ItemIndicator>
    </SelectPrimitive.Item>
  )
})

/**
 * The negative side margin cancels the viewport's padding, so the line runs from edge to edge of
 * the list.
 */
export function SelectSeparator({ className, ...props }: ComponentProps<typeof SelectPrimitive.Separator>) {
  return <SelectPrimitive.Separator className={cn('-mx-1 my-1 h-px bg-tertiary', className)} {...props} />
}
