/*
 * Draws the badge chip and holds the colour tables behind it. The classes come from one table
 * keyed by variant and the dot's colour from a second keyed the same way, so a variant needs an
 * entry in both. Plain colour names are spread in from the shared colour schemes, and names such
 * as `warning` point at one of them.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { colorVariants, perColorScheme } from '../color-schemes/color-schemes.ts'

/**
 * With no `size` given a badge gets `sm` (`h-5`), not the size that is itself called `default`
 * (`h-6`).
 */
const badgeVariants = cva('inline-flex items-center whitespace-nowrap rounded-chip border text-chip font-normal', {
  variants: {
    variant: {
      ...colorVariants,
      default: 'border-transparent bg-(--color-ui-badge-black-background) text-(--color-ui-badge-black-label)',
      secondary: colorVariants.neutral,
      warning: colorVariants.orange,
      success: colorVariants.green,
      destructive: colorVariants.red,
      info: 'border-transparent bg-tertiary text-secondary',
      outline: 'text-primary'
    },
    size: {
      xs: 'h-4 gap-1 px-1.5',
      sm: 'h-5 gap-1 px-1.5',
      default: 'h-6 gap-1.5 px-2',
      lg: 'h-7 gap-1.5 px-2.5'
    }
  },
  defaultVariants: { variant: 'default', size: 'sm' }
})

/**
 * Null and undefined are taken out so that the type can serve as the key of a complete record.
 */
export type BadgeVariant = NonNullable<VariantProps<typeof badgeVariants>['variant']>

const dotColors = perColorScheme(({ rawBg }) => rawBg)

/** The colour of a badge's dot. */
export const VARIANT_TO_RAW_BG: Record<BadgeVariant, string> = {
  ...dotColors,
  default: 'bg-primary',
  secondary: dotColors.neutral,
  warning: dotColors.orange,
  success: dotColors.green,
  destructive: dotColors.red,
  info: 'bg-(--text-secondary)',
  outline: 'bg-dark'
}

export interface BadgeProps extends ComponentProps<'span'>, VariantProps<typeof badgeVariants> {
  /** Draws a dot before the label, which pulses while `loading`. */
  showPrefix?: boolean
  /**
   * Shows only together with `showPrefix`, since the dot is what pulses.
   */
  loading?: boolean
}

/** A small chip with a word or a number. */
export function Badge({ variant, size, showPrefix = false, loading = false, className, children, ...props }: BadgeProps) {
  return (
    <span className={cn(badgeVariants({ variant, size }), className)} {...props}>
      {showPrefix && (
        <span
          aria-hidden
          className={cn('size-2 shrink-0 rounded-full', VARIANT_TO_RAW_BG[variant ?? 'default'], loading && 'animate-pulse')}
        />
      )}
      {children}
    </span>
  )
}
