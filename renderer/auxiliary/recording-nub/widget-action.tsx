/*
 * Wraps a plain button in a tooltip and gives all actions of the widget the same look and marking.
 * The bubble is rendered in place, not in a portal, so it stays within the surface whose
 * interactive areas are measured.
 */
import type { ComponentProps } from 'react'
import { cn, Tooltip, TooltipContent, TooltipTrigger } from '#packages/ui/index.ts'
import type { NubEdge } from '#shared/windows/recording-nub.ts'

/**
 * The bubble opens away from the docked edge: docked right, it appears on the left.
 */
const TOOLTIP_SIDES = { bottom: 'top', right: 'left', left: 'right' } as const

/**
 * Other button props go to the element itself. An aria-disabled button still fires its click
 * handler, so callers must check there.
 */
interface WidgetActionProps extends ComponentProps<'button'> {
  label: string
  tooltip: string | undefined
  edge: NubEdge
}

/** One button of the widget. Marked unavailable, it still takes the pointer, for a drag. */
export function WidgetAction({ label, tooltip, edge, className, ...props }: WidgetActionProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <button type="button" aria-label={label} className={cn('nub-action', className)} {...props} />
      </TooltipTrigger>
      {tooltip && (
        <TooltipContent
          data-solid
          data-floating-widget-interactive
          data-floating-widget-tooltip
          usePortal={false}
          side={TOOLTIP_SIDES[edge]}
          sideOffset={9.6}
          collisionPadding={10}
          avoidCollisions={edge === 'bottom'}
          className="nub-tooltip px-2 py-1 whitespace-nowrap"
        >
          {tooltip}
        </TooltipContent>
      )}
    </Tooltip>
  )
}
