/*
 * Clips its content to a box and scrolls it in a Radix viewport, with a styled vertical bar on
 * top. The bar is a component of its own, which also has a horizontal form.
 */
import { ScrollArea as ScrollAreaPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/** A box that scrolls under a scroll bar of its own. */
export function ScrollArea({ className, children, ...props }: ComponentProps<typeof ScrollAreaPrimitive.Root>) {
  // Radix lays the content out in an inner div with display: table, which grows with wide content.
  // The forced block keeps it at the viewport's width, so that text can be truncated.
  return (
    <ScrollAreaPrimitive.Root className={cn('relative overflow-hidden', className)} {...props}>
      <ScrollAreaPrimitive.Viewport className="size-full rounded-[inherit] [&>div]:block!">{children}</ScrollAreaPrimitive.Viewport>
      <ScrollBar />
      <ScrollAreaPrimitive.Corner />
    </ScrollAreaPrimitive.Root>
  )
}

export function ScrollBar({ orientation = 'vertical', className, ...props }: ComponentProps<typeof ScrollAreaPrimitive.Scrollbar>) {
  // Only the vertical bar starts transparent and turns half opaque when Radix marks it visible.
  return (
    <ScrollAreaPrimitive.Scrollbar
      orientation={orientation}
      className={cn(
        'flex touch-none transition-[opacity,background-color] duration-300 select-none',
        orientation === 'vertical'
          ? 'h-full w-2 border-l border-l-transparent opacity-0 data-[state=visible]:opacity-50'
          : 'h-2 flex-col border-t border-t-transparent p-px',
        className
      )}
      {...props}
    >
      <ScrollAreaPrimitive.Thumb
        data-testid={`scroll-area-thumb-${orientation}`}
        className="relative flex-1 rounded-full bg-(--border-default)"
      />
    </ScrollAreaPrimitive.Scrollbar>
  )
}
