/*
 * Shows a count as a small chip that is also a status region with a spoken label. Both the visible
 * text and the label go through the same rounding and formatting, so they cannot differ. The
 * number of digits decides the shape of the chip.
 */
import { translate } from '#packages/i18n/index.ts'
import { cva, type VariantProps } from 'class-variance-authority'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/**
 * A single digit gets a width equal to the height, as h-5 with w-5 in md, so the chip is a square,
 * or a circle in xs. Longer numbers grow from the minimum width.
 */
const countVariants = cva(
  'inline-flex shrink-0 items-center justify-center bg-(--color-ui-badge-neutral-background) font-normal text-(--color-ui-badge-neutral-label) tabular-nums',
  {
    variants: {
      size: {
        xs: 'h-3.5 min-w-3.5 rounded-full px-0.5 text-x-small leading-none',
        sm: 'h-4 min-w-4 rounded-md px-1 py-0.5 text-x-small leading-4',
        md: 'h-5 min-w-5 rounded-md p-1 text-small leading-5',
        lg: 'h-6 min-w-6 rounded-md px-1.5 py-1 text-small leading-5'
      },
      isSingleDigit: { true: 'px-0', false: '' }
    },
    compoundVariants: [
      { isSingleDigit: true, size: 'xs', class: 'w-3.5' },
      { isSingleDigit: true, size: 'sm', class: 'w-4' },
      { isSingleDigit: true, size: 'md', class: 'w-5' },
      { isSingleDigit: true, size: 'lg', class: 'w-6' }
    ],
    defaultVariants: { size: 'md' }
  }
)

export interface CountProps extends ComponentProps<'span'>, Pick<VariantProps<typeof countVariants>, 'size'> {
  value: number
  /** Shows the value as a part of this many, as in 3/10. */
  of?: number
  /** Groups the digits as the user's language does. */
  grouped?: boolean
}

/** A number in a small chip. */
export function Count({ value, of, grouped = false, size, className, ...props }: CountProps) {
  // Rounding comes before formatting, so 2.9 reads "2" and grouping never shows decimals.
  const written = (number: number) => (grouped ? wholeCount(number).toLocaleString() : wholeCount(number).toString())
  // Judged after rounding: 9.9 counts as 9 and is one digit. With a total there are at least three
  // characters, as in 3/9, so the fixed width would be too narrow.
  const isSingleDigit = of === undefined && wholeCount(value) < 10
  const label =
    of === undefined
      ? translate('pkg-ui:count.ariaCount', 'Count: {{text}}', { text: written(value) })
      : translate('pkg-ui:count.ariaCountOf', 'Count: {{value}} of {{of}}', { value: written(value), of: written(of) })
  // The remaining props come last, so a caller's own role or aria-label replaces the one given
  // here.
  return (
    <span role="status" aria-label={label} className={cn(countVariants({ size, isSingleDigit }), className)} {...props}>
      {of === undefined ? written(value) : `${written(value)}/${written(of)}`}
    </span>
  )
}

/**
 * Rounds down and stops at zero: 10.5 becomes 10, and -4 becomes 0.
 */
function wholeCount(number: number): number {
  return Math.max(0, Math.floor(number))
}
