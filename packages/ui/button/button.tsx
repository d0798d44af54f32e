import type { VariantProps } from 'class-variance-authority'
import { LoaderCircle } from 'lucide-react'
import { Slot } from 'radix-ui'
import type { ComponentProps, MouseEvent } from 'react'
import { cn } from '../cn.ts'
import { ButtonCount, hasCount } from './button-count.tsx'
import { buttonVariants } from './button-variants.ts'

export interface ButtonProps extends ComponentProps<'button'>, VariantProps<typeof buttonVariants> {
  /** Gives the look and the behaviour to the single child, a link for one, instead of drawing a button. */
  asChild?: boolean
  /** Something the button started still runs: it shows a spinner and can't be pressed. */
  isLoading?: boolean
  /** A number over the corner, shown above 0. */
  count?: number
}

export function Button({
  variant,
  size,
  asChild = false,
  isLoading = false,
  count,
  disabled = false,
  className,
  children,
  ...props
}: ButtonProps) {
  const isUnavailable = disabled || isLoading
  const look = {
    'aria-busy': isLoading || undefined,
    className: cn(buttonVariants({ variant, size }), hasCount(count) && 'overflow-visible', className)
  }
  if (asChild) {
    return (
      <Slot.Root {...look} {...props} {...(isUnavailable && unavailableChild)}>
        <Slot.Slottable>{children}</Slot.Slottable>
        <ButtonCount count={count} />
      </Slot.Root>
    )
  }
  return (
    <button type="button" {...look} {...props} disabled={isUnavailable}>
      {isLoading && <LoaderCircle aria-hidden className="animate-spin" />}
      {children}
      <ButtonCount count={count} />
    </button>
  )
}

/** Only real buttons heed `disabled`, so any other element is told in every way there is. */
const unavailableChild = {
  disabled: true,
  'aria-disabled': true,
  tabIndex: -1,
  onClickCapture: (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
}
