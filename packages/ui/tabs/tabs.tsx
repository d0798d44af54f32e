/*
 * Gives the Radix tabs their look in three variants, and leaves selection and keyboard handling to
 * the primitives. List, triggers and panels each look up their classes separately and do not pass
 * the variant to one another. A caller therefore has to give the same `variant` to all three, and
 * the same `size` to list and triggers; whatever is left out falls back to `default`.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Tabs as TabsPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { FOCUS_RING } from '../focus-ring.ts'

export const Tabs = TabsPrimitive.Root

/** The line under a row of tabs. As a shadow inside the row, it lies beneath the active tab's own line, also when the row scrolls. */
const UNDERLINE = 'items-end gap-6 inset-shadow-[0_-1px_0_var(--border-default)]'

/**
 * A row too long for its place scrolls sideways without showing a scrollbar. This works together
 * with `shrink-0` and `whitespace-nowrap` on the triggers, which would otherwise be squeezed or
 * wrapped.
 */
const listVariants = cva('flex w-full items-center justify-start overflow-x-auto text-secondary [scrollbar-width:none]', {
  variants: {
    variant: {
      default: 'rounded-lg bg-tertiary p-1 dark:bg-navigation',
      underlined: UNDERLINE,
      compact: cn(UNDERLINE, 'w-fit')
    },
    size: { default: 'h-9', sm: 'h-7' }
  },
  defaultVariants: { variant: 'default', size: 'default' }
})

export function TabsList({
  variant,
  size,
  className,
  ...props
}: ComponentProps<typeof TabsPrimitive.List> & VariantProps<typeof listVariants>) {
  return <TabsPrimitive.List className={cn(listVariants({ variant, size }), className)} {...props} />
}

/**
 * The two underlined looks keep a transparent border while inactive, so a tab does not change its
 * height when it becomes active. Compound classes come after those of the size, so that their
 * padding can replace it: `underlined` in `sm` collects `px-2.5` first and `px-0` after it. The
 * `compact` entry names no size and so applies to both.
 */
const triggerVariants = cva(
  [
    'inline-flex shrink-0 items-center justify-center font-medium whitespace-nowrap transition-colors',
    'disabled:pointer-events-none disabled:opacity-50',
    FOCUS_RING
  ],
  {
    variants: {
      variant: {
        default:
          'rounded-md data-[state=active]:bg-primary data-[state=active]:text-primary data-[state=active]:shadow-sm dark:data-[state=active]:bg-tertiary',
        underlined:
          'justify-start border-b-2 border-transparent text-start data-[state=active]:border-(--background-dark) data-[state=active]:text-primary',
        compact: 'border-b-2 border-transparent data-[state=active]:border-button-default-default'
      },
      size: {
        default: 'px-3 py-1 text-small',
        sm: 'px-2.5 py-0.5 text-x-small'
      }
    },
    compoundVariants: [
      { variant: 'underlined', size: 'default', class: 'px-0 py-2' },
      { variant: 'underlined', size: 'sm', class: 'px-0 py-1.5' },
      { variant: 'compact', class: 'px-0 py-1 text-small' }
    ],
    defaultVariants: { variant: 'default', size: 'default' }
  }
)

export function TabsTrigger({
  variant,
  size,
  className,
  ...props
}: ComponentProps<typeof TabsPrimitive.Trigger> & VariantProps<typeof triggerVariants>) {
  return <TabsPrimitive.Trigger className={cn(triggerVariants({ variant, size }), className)} {...props} />
}

/**
 * The flex classes hang on the active state, so they cannot give an inactive panel a display of
 * its own.
 */
const FILLING_PANEL = 'data-[state=active]:flex data-[state=active]:flex-1 data-[state=active]:flex-col'

const contentVariants = cva(FOCUS_RING, {
  variants: { variant: { default: 'mt-2', underlined: FILLING_PANEL, compact: FILLING_PANEL } },
  defaultVariants: { variant: 'default' }
})

export function TabsContent({
  variant,
  className,
  ...props
}: ComponentProps<typeof TabsPrimitive.Content> & VariantProps<typeof contentVariants>) {
  return <TabsPrimitive.Content className={cn(contentVariants({ variant }), className)} {...props} />
}
