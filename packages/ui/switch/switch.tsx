/*
 * Styles the Radix switch: the root is the track and the thumb slides inside it. Both follow the
 * `data-state` that the primitive sets, so no state is kept here, and the remaining props go to
 * the root.
 */
import { Switch as SwitchPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { FOCUS_RING } from '../focus-ring.ts'

export interface SwitchProps extends ComponentProps<typeof SwitchPrimitive.Root> {
  size?: 'default' | 'sm'
}

export function Switch({ size = 'default', className, ...props }: SwitchProps) {
  // Track, thumb and travel must change together. At Tailwind's default scale the small track is
  // 28 pixels wide; less 4 of border and 12 of thumb, 12 remain, which is `translate-x-3`.
  const isSmall = size === 'sm'
  return (
    <SwitchPrimitive.Root
      className={cn(
        'inline-flex shrink-0 items-center rounded-full border-2 border-transparent shadow-xs transition-colors',
        // Its colour alone shows where a switch is that is off.
        'data-[state=checked]:bg-button-default-default data-[state=unchecked]:bg-neutral-500',
        FOCUS_RING,
        'disabled:cursor-not-allowed disabled:opacity-50',
        isSmall ? 'h-4 w-7' : 'h-5 w-9',
        className
      )}
      {...props}
    >
      <SwitchPrimitive.Thumb
        className={cn(
          'pointer-events-none block rounded-full bg-primary shadow-lg transition-transform',
          isSmall ? 'size-3 data-[state=checked]:translate-x-3' : 'size-4 data-[state=checked]:translate-x-4'
        )}
      />
    </SwitchPrimitive.Root>
  )
}
