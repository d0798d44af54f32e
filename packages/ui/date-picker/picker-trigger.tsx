/*
 * Draws an outlined button with a calendar icon and a label that is cut off when it grows too
 * long. Other button props pass straight through, so click handlers and refs belong to the caller.
 */
import { CalendarDays } from 'lucide-react'
import type { ComponentProps, RefObject } from 'react'
import { Button } from '../button/button.tsx'
import { cn } from '../cn.ts'

export interface PickerTriggerProps extends Omit<ComponentProps<typeof Button>, 'size'> {
  size?: 'default' | 'sm'
}

/** What the reference to a date picker gives. */
export interface DatePickerHandle {
  triggerRef: RefObject<HTMLButtonElement | null>
}

/** The button that shows what a date picker holds. */
export function PickerTrigger({ size = 'default', className, children, ...props }: PickerTriggerProps) {
  // Small adds a fixed height and a smaller icon and text; default leaves the height to Button.
  const isSmall = size === 'sm'
  return (
    <Button
      variant="outline"
      className={cn('w-full justify-start text-left font-normal', isSmall ? 'h-8 px-2 text-x-small' : 'gap-2', className)}
      {...props}
    >
      <CalendarDays aria-hidden className={cn(isSmall && 'size-3!')} />
      <span className="truncate">{children}</span>
    </Button>
  )
}
