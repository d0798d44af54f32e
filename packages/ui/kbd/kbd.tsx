/*
 * Draws keyboard keys as small `kbd` boxes, and a wrapper that sets several of them in a row. Both
 * pass other props on to the element.
 */
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/** A key of the keyboard, as in a menu's shortcut. */
export function Kbd({ className, ...props }: ComponentProps<'kbd'>) {
  // An icon inside gets `size-3` unless its own class contains `size-`, so a caller can still
  // choose another size.
  return (
    <kbd
      data-slot="kbd"
      className={cn(
        'pointer-events-none inline-flex h-5 min-w-5 items-center justify-center gap-1 rounded-chip border bg-tertiary px-1 font-sans text-control font-medium text-secondary select-none dark:border-transparent dark:bg-(--text-primary)/8',
        "[&_svg:not([class*='size-'])]:size-3",
        className
      )}
      {...props}
    />
  )
}

/** Keys that are pressed together. */
export function KbdGroup({ className, ...props }: ComponentProps<'kbd'>) {
  return <kbd data-slot="kbd-group" className={cn('inline-flex items-center gap-1', className)} {...props} />
}
