/*
 * Styles the Radix radio group and its items, while Radix keeps the chosen value and the keyboard
 * handling. An item is a circle coloured by its data-state, and its indicator holds either a check
 * or a dot.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Check } from 'lucide-react'
import { RadioGroup as RadioGroupPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { FOCUS_RING } from '../focus-ring.ts'

export function RadioGroup({ className, ...props }: ComponentProps<typeof RadioGroupPrimitive.Root>) {
  return <RadioGroupPrimitive.Root className={cn('grid gap-2', className)} {...props} />
}

/**
 * The dot below is painted with bg-current, so the text colour set here is also the colour of the
 * dot.
 */
const itemVariants = cva(
  [
    'flex aspect-square shrink-0 items-center justify-center rounded-full border text-button-default-default shadow-sm',
    'disabled:cursor-not-allowed disabled:opacity-50',
    FOCUS_RING
  ],
  {
    variants: {
      variant: {
        check: 'border-button-default-default data-[state=checked]:bg-button-default-default',
        dot: 'border-input-border-default data-[state=checked]:border-button-default-default'
      },
      size: { default: 'size-4', sm: 'size-3.5', xs: 'size-3' }
    },
    defaultVariants: { variant: 'check', size: 'default' }
  }
)

/**
 * These two tables need the same size keys as itemVariants, because one size prop picks from all
 * of them.
 */
const CHECK_SIZES = { default: 'size-3.5', sm: 'size-3', xs: 'size-2.5' }
const DOT_SIZES = { default: 'size-2', sm: 'size-1.5', xs: 'size-1.5' }

export interface RadioGroupItemProps extends ComponentProps<typeof RadioGroupPrimitive.Item>, VariantProps<typeof itemVariants> {}

export function RadioGroupItem({ variant, size, className, ...props }: RadioGroupItemProps) {
  // Without a variant the test for 'dot' fails and a check is drawn, which agrees with the default
  // of itemVariants. The check takes the inverse text colour because its circle is filled once
  // chosen.
  return (
    <RadioGroupPrimitive.Item className={cn(itemVariants({ variant, size }), className)} {...props}>
      <RadioGroupPrimitive.Indicator className="flex items-center justify-center">
        {variant === 'dot' ? (
          <span className={cn('rounded-full bg-current', DOT_SIZES[size ?? 'default'])} />
        ) : (
          <Check aria-hidden className={cn('text-inverse', CHECK_SIZES[size ?? 'default'])} />
        )}
      </RadioGroupPrimitive.Indicator>
    </RadioGroupPrimitive.Item>
  )
}
