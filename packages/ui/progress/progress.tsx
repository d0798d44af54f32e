/*
 * Draws a bar by sliding a full-width indicator to the left by the part still to do, while the
 * root clips what sticks out.
 */
import { Progress as ProgressPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

export interface ProgressProps extends Omit<ComponentProps<typeof ProgressPrimitive.Root>, 'value'> {
  /** How much is done, from 0 to 100. */
  value?: number | null
  indicatorClassName?: string
}

export function Progress({ value, indicatorClassName, className, ...props }: ProgressProps) {
  // A value of 30 gives translateX(-70%), which leaves 30% in view; null and undefined count as 0.
  return (
    <ProgressPrimitive.Root
      className={cn('relative h-2 w-full overflow-hidden rounded-full bg-button-default-default/20', className)}
      {...props}
    >
      <ProgressPrimitive.Indicator
        className={cn('size-full bg-button-default-default transition-transform', indicatorClassName)}
        style={{ transform: `translateX(-${100 - (value ?? 0)}%)` }}
      />
    </ProgressPrimitive.Root>
  )
}
