/*
 * Styles Radix's checkbox, which keeps the state and publishes it as `data-state` on the root.
 * Everything visible follows from that attribute through CSS, so the component needs no state and
 * works the same whether the caller controls it or not.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import { Check, Minus } from 'lucide-react'
import { Checkbox as CheckboxPrimitive } from 'radix-ui'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { FOCUS_RING } from '../focus-ring.ts'

/**
 * Names the group that the two icons below look up to for the state. The colours for
 * `indeterminate` sit in the base and so hold for both variants, while each variant brings its own
 * for `checked`.
 */
const checkboxVariants = cva(
  [
    'group/checkbox flex size-4 shrink-0 items-center justify-center border disabled:cursor-not-allowed disabled:opacity-50',
    'data-[state=indeterminate]:bg-button-default-default data-[state=indeterminate]:text-inverse',
    FOCUS_RING
  ],
  {
    variants: {
      variant: {
        default:
          'rounded-sm border-button-default-default shadow-sm data-[state=checked]:bg-button-default-default data-[state=checked]:text-inverse',
        rounded: [
          'rounded-full border-(--text-secondary)/30 transition-colors',
          'enabled:data-[state=unchecked]:hover:border-(--text-secondary)/60 enabled:data-[state=unchecked]:hover:bg-toggle-hover',
          'data-[state=checked]:border-(--text-success) data-[state=checked]:bg-(--text-success) data-[state=checked]:text-inverse',
          'enabled:data-[state=checked]:hover:bg-(--text-success)/85'
        ]
      }
    },
    defaultVariants: { variant: 'default' }
  }
)

export interface CheckboxProps extends ComponentProps<typeof CheckboxPrimitive.Root>, VariantProps<typeof checkboxVariants> {}

export function Checkbox({ variant, className, ...props }: CheckboxProps) {
  // A missing variant counts as the default one here, as it does in the variants.
  const isRounded = variant === 'rounded'
  // Radix draws the indicator only when checked or indeterminate. Both icons are then in the DOM
  // and the root's state hides one: the dash shows for `indeterminate`, the tick otherwise.
  return (
    <CheckboxPrimitive.Root className={cn(checkboxVariants({ variant }), className)} {...props}>
      <CheckboxPrimitive.Indicator className="flex items-center justify-center text-current">
        <Minus aria-hidden className={cn('hidden group-data-[state=indeterminate]/checkbox:block', isRounded ? 'size-3' : 'size-3.5')} />
        <Check aria-hidden className={cn('group-data-[state=indeterminate]/checkbox:hidden', isRounded ? 'size-3' : 'size-4')} />
      </CheckboxPrimitive.Indicator>
    </CheckboxPrimitive.Root>
  )
}
