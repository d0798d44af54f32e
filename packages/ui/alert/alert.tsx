/*
 * Draws a coloured notice as a two-column grid. The title and the description sit in the second
 * column, while the first has no width until an svg stands directly in the alert.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/**
 * With an icon the first column grows to 1rem, the same as the icon's `size-4`, and a gap appears;
 * without one the text begins at the padding.
 */
const alertVariants = cva(
  [
    'grid w-full grid-cols-[0_1fr] items-center gap-y-0.5 rounded-card border px-4 py-3 text-small',
    'has-[>svg]:grid-cols-[1rem_1fr] has-[>svg]:gap-x-2 [&>svg]:size-4 [&>svg]:text-current'
  ],
  {
    variants: {
      variant: {
        default: 'bg-primary text-primary',
        info: 'border-(--alert-information-border) bg-(--alert-information-background) text-(--alert-information-label)',
        success: 'border-(--alert-success-border) bg-(--alert-success-background) text-(--alert-success-label)',
        warning: 'border-(--alert-warning-border) bg-(--alert-warning-background) text-(--alert-warning-label)',
        destructive: 'border-(--alert-error-border) bg-(--alert-error-background) text-(--alert-error-label)'
      }
    },
    defaultVariants: { variant: 'default' }
  }
)

/** A notice that stays on the page. An icon as the first child stands before the text. */
export function Alert({ variant, className, ...props }: ComponentProps<'div'> & VariantProps<typeof alertVariants>) {
  // The role makes screen readers announce the notice when it appears. It stands before the
  // spread, so a caller can pass another.
  return <div role="alert" data-slot="alert" className={cn(alertVariants({ variant }), className)} {...props} />
}

/**
 * Cut after one line, so longer text belongs in the description.
 */
export function AlertTitle({ className, ...props }: ComponentProps<'div'>) {
  return <div data-slot="alert-title" className={cn('col-start-2 line-clamp-1 min-h-4 font-medium tracking-tight', className)} {...props} />
}

export function AlertDescription({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="alert-description"
      className={cn('col-start-2 grid justify-items-start gap-1 text-small [&_p]:leading-relaxed', className)}
      {...props}
    />
  )
}
