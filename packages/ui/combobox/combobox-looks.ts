import { cva, type VariantProps } from 'class-variance-authority'

const FILL_TRANSITION = 'transition-colors delay-150 duration-300 ease-in-out'
const BARE = 'border-transparent bg-transparent shadow-none hover:bg-transparent'

/** The looks of the trigger, over those of its button. */
export const ComboboxVariants = cva(FILL_TRANSITION, {
  variants: {
    variant: {
      default: 'border-(--background-dark)/10 bg-primary text-primary hover:bg-primary/80',
      secondary: 'border-(--background-dark)/10 bg-button-secondary-default text-primary hover:bg-button-secondary-default/80',
      destructive: 'border-transparent bg-(--text-error) text-inverse hover:bg-(--text-error)/80',
      inverted: '',
      ghost: BARE,
      /** @deprecated Another name for `ghost`. */
      borderless: BARE
    }
  },
  defaultVariants: { variant: 'default' }
})

export type ComboboxTriggerVariant = NonNullable<VariantProps<typeof ComboboxVariants>['variant']>

/** How long the pointer rests on a row or a breadcrumb before its tooltip shows, in milliseconds. */
export const DELAY_DURATION = 200

/** The height that the search field's class gives it, in rem. */
export const COMMAND_INPUT_HEIGHT = 2.75
