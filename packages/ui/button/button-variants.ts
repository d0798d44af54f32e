import { cva } from 'class-variance-authority'

/** A dark fill would swallow the border that shows the focus, so a thin line sets the two apart. */
const FOCUS_ON_FILL = 'focus-visible:inset-ring focus-visible:inset-ring-(--text-inverse)'
const OUTLINE = 'border-input-border-default bg-button-secondary-default text-primary shadow-xs hover:bg-button-secondary-hover'

/** The look of a button, also for elements that are none. Pass it through `cn`. */
export const buttonVariants = cva(
  [
    'relative inline-flex items-center justify-center whitespace-nowrap rounded-control border border-transparent text-button font-medium transition-colors',
    'outline-none focus-visible:border-focus',
    'disabled:pointer-events-none disabled:opacity-50 aria-disabled:pointer-events-none aria-disabled:opacity-50',
    '[&_svg]:pointer-events-none [&_svg]:m-0 [&_svg]:size-4 [&_svg]:shrink-0'
  ],
  {
    variants: {
      variant: {
        default: `bg-button-default-default text-inverse shadow-xs hover:bg-button-default-hover ${FOCUS_ON_FILL}`,
        destructive: `bg-button-destructive-default text-inverse shadow-xs hover:bg-button-destructive-hover ${FOCUS_ON_FILL}`,
        outline: OUTLINE,
        /** @deprecated Another name for `outline`. */
        secondary: OUTLINE,
        ghost: 'text-primary hover:bg-button-tertiary-hover',
        link: 'text-button-default-default underline-offset-4 hover:underline',
        text: 'text-secondary underline-offset-4 hover:text-primary focus-visible:underline'
      },
      size: {
        default: 'h-8 gap-1.5 px-3 py-1.5',
        sm: 'h-7 gap-1.5 px-2.5 py-1.5',
        lg: 'h-9 gap-1.5 px-4 py-2',
        icon: 'size-6 p-0',
        xs: 'h-6 gap-1 px-2 py-1.5'
      }
    },
    compoundVariants: [{ variant: 'text', class: 'rounded-none border-0 p-0' }],
    defaultVariants: { variant: 'default', size: 'default' }
  }
)
