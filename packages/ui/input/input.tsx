/*
 * Draws a one-line text field with optional description, leading icon, suffix and clear button.
 * The field is meant to be controlled: the clear button appears by the `value` prop, and pressing
 * it only reports an empty value through `onChange`, so the text goes once the owner stores that.
 * The suffix and the button share the right end, and one gives way to the other.
 */
import { translate } from '#packages/i18n/index.ts'
import { cva, type VariantProps } from 'class-variance-authority'
import { X } from 'lucide-react'
import { useId, type ChangeEvent, type ComponentProps, type MouseEvent, type ReactNode } from 'react'
import { cn } from '../cn.ts'

export const inputVariants = cva(
  [
    'flex h-8 w-full bg-transparent text-table-cell font-normal outline-none transition-colors placeholder:text-secondary',
    'focus-visible:border-focus disabled:cursor-not-allowed disabled:opacity-50',
    'file:border-0 file:bg-transparent file:text-control file:font-medium file:text-primary'
  ],
  {
    variants: {
      variant: {
        default: 'rounded-control border border-input-border-default px-4 shadow-xs aria-invalid:border-(--text-error)',
        ghost: 'border-none'
      },
      inputSize: {
        xs: 'h-6 text-control',
        sm: 'h-8',
        md: 'h-9',
        lg: 'h-10'
      }
    },
    defaultVariants: { variant: 'default', inputSize: 'sm' }
  }
)

export interface InputProps extends ComponentProps<'input'>, VariantProps<typeof inputVariants> {
  /** Offers a button that empties the field. It calls `onChange` with a target whose value is empty. */
  clearable?: boolean
  prefixIcon?: ReactNode
  /** Stands at the end of the field, such as a unit. */
  suffix?: ReactNode
  /** Stands above the field. */
  description?: ReactNode
  /** Makes the field as wide as its text. */
  fitContent?: boolean
  containerClassName?: string
}

/** A field of one line. */
export function Input({
  variant,
  inputSize,
  clearable = false,
  prefixIcon,
  suffix,
  description,
  fitContent = false,
  hidden,
  containerClassName,
  className,
  ...props
}: InputProps) {
  const descriptionId = useId()
  // Comes after `useId` so that the hooks run in the same order whether or not the field is
  // hidden. Description, icon, suffix and clear button are all left out here.
  if (hidden) return <input {...props} type="hidden" />

  // Looks at `value` alone, so a field with just a `defaultValue` gets no button, nor does one
  // whose value is the number 0. While this is true the suffix is not drawn, as both would stand
  // in the same place.
  const canClear = clearable && Boolean(props.value) && !props.disabled
  // Applied to the outer column and to the row inside it; if only one of them shrank, the field
  // could not be as narrow as its text.
  const width = fitContent ? 'w-fit max-w-full' : 'w-full'
  return (
    <div className={cn('flex flex-col gap-1.5', width)}>
      {description && (
        <p id={descriptionId} className="text-table-cell font-normal text-secondary">
          {description}
        </p>
      )}
      <div className={cn('relative flex items-center', width, containerClassName)}>
        {prefixIcon && <span className="pointer-events-none absolute left-3 flex items-center">{prefixIcon}</span>}
        <input
          aria-describedby={description ? descriptionId : undefined}
          className={cn(
            inputVariants({ variant, inputSize }),
            prefixIcon && 'pl-9',
            (suffix || clearable) && 'pr-10',
            fitContent && 'field-sizing-content w-auto max-w-full',
            className
          )}
          {...props}
        />
        {canClear && <ClearButton onChange={props.onChange} />}
        {suffix && !canClear && <span className="pointer-events-none absolute right-3 flex items-center">{suffix}</span>}
      </div>
    </div>
  )
}

function ClearButton({ onChange }: Pick<InputProps, 'onChange'>) {
  const clear = (event: MouseEvent<HTMLButtonElement>) => {
    // The button goes with the text, so the focus has to go elsewhere.
    event.currentTarget.parentElement?.querySelector('input')?.focus()
    // The cast hides that this is no real event: it has nothing but `target.value`. A handler that
    // reads `currentTarget` or calls `preventDefault` would fail here.
    onChange?.({ target: { value: '' } } as ChangeEvent<HTMLInputElement>)
  }
  return (
    <button
      type="button"
      aria-label={translate('shared:actions.clear', 'Clear')}
      className="absolute right-2 rounded-sm outline-none transition-opacity hover:opacity-70 focus-visible:ring-1 focus-visible:ring-(--border-focus)"
      onClick={clear}
    >
      <X aria-hidden className="size-4" />
    </button>
  )
}
