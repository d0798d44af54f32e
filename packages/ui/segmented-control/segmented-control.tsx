import { cva, type VariantProps } from 'class-variance-authority'
import { ChartColumn, List } from 'lucide-react'
import { useId, useLayoutEffect, useRef, useState, type ComponentProps, type MouseEvent, type ReactNode } from 'react'
import { cn } from '../cn.ts'
import { useFollowingState } from '../state/use-following-state.ts'
import { ConditionalTooltip } from '../tooltip/conditional-tooltip.tsx'

export interface SegmentedControlSegment {
  value: string
  label?: ReactNode
  icon?: ReactNode
  /** Shows on hover, and names a segment that has no label. */
  tooltip?: string
  disabled?: boolean
  disabledReason?: string
  /** Shows the reason as a tooltip of the kit in place of the browser's own. */
  reasonAsTooltip?: boolean
}

const controlVariants = cva('relative flex w-fit items-center rounded-lg bg-tertiary p-1 shadow-xs dark:bg-navigation', {
  variants: {
    size: { xs: 'h-6', sm: 'h-8', default: 'h-9', md: 'h-12', lg: 'h-10', xl: 'h-16' },
    variant: { default: '', outlined: 'inset-ring inset-ring-(--border-default)' },
    disabled: { true: 'cursor-not-allowed opacity-50', false: '' }
  },
  defaultVariants: { size: 'default', variant: 'default' }
})

const segmentVariants = cva(
  [
    'relative flex h-full items-center justify-center gap-1.5 rounded-md font-medium whitespace-nowrap transition-colors outline-none',
    'focus-visible:ring-2 focus-visible:ring-(--border-focus) disabled:cursor-not-allowed'
  ],
  {
    variants: {
      size: {
        xs: 'px-2 text-x-small',
        sm: 'px-2 text-x-small',
        default: 'px-3 text-small',
        md: 'px-4 text-small',
        lg: 'px-5 text-small',
        xl: 'px-6 text-large'
      },
      state: {
        selected: 'text-button-default-default',
        other: 'text-secondary enabled:hover:text-button-default-default',
        disabled: 'cursor-not-allowed text-secondary opacity-50'
      }
    },
    defaultVariants: { size: 'default' }
  }
)

export interface SegmentedControlProps
  extends Omit<ComponentProps<'div'>, 'onChange' | 'ref'>, Omit<VariantProps<typeof controlVariants>, 'disabled'> {
  segments?: SegmentedControlSegment[]
  value?: string
  /** Told the value of the segment that was picked, also when it was picked already. */
  onChange?: (value: string, click: MouseEvent) => void
  disabled?: boolean
}

const LIST_OR_CHART: SegmentedControlSegment[] = [
  { value: 'list', icon: <List aria-hidden className="size-4" /> },
  { value: 'chart', icon: <ChartColumn aria-hidden className="size-4" /> }
]

/** A few choices side by side, one of them highlighted. */
export function SegmentedControl({
  segments = LIST_OR_CHART,
  value = 'list',
  onChange,
  size,
  variant,
  disabled = false,
  className,
  ...props
}: SegmentedControlProps) {
  // The pick shows at once and stays until the owner's value changes.
  const [selected, setSelected] = useFollowingState(value, (given) => given)
  const { control, highlight } = useSlidingHighlight()

  const pick = (picked: string, click: MouseEvent) => {
    setSelected(picked)
    onChange?.(picked, click)
  }

  return (
    <div ref={control} className={cn(controlVariants({ size, variant, disabled }), className)} {...props}>
      <span
        aria-hidden
        className="absolute inset-y-1 left-0 rounded-md bg-primary shadow-xs transition-[width,translate] duration-200 ease-out dark:bg-tertiary"
        style={{ width: highlight.width, translate: highlight.offset }}
      />
      {segments.map((segment) => (
        <Segment
          key={segment.value}
          {...segment}
          size={size}
          isSelected={segment.value === selected}
          isControlDisabled={disabled}
          onPick={pick}
        />
      ))}
    </div>
  )
}

interface SegmentProps extends SegmentedControlSegment, Pick<SegmentedControlProps, 'size'> {
  isSelected: boolean
  isControlDisabled: boolean
  onPick: (value: string, click: MouseEvent) => void
}

function Segment({
  value,
  label,
  icon,
  tooltip,
  disabled = false,
  disabledReason,
  reasonAsTooltip = false,
  size,
  isSelected,
  isControlDisabled,
  onPick
}: SegmentProps) {
  const reasonId = useId()
  const reason = disabled ? disabledReason : undefined
  const message = reasonAsTooltip && reason ? reason : tooltip
  const isFaint = disabled && !isControlDisabled
  return (
    <>
      <ConditionalTooltip show={Boolean(message)} message={message}>
        {/* A disabled segment can still be reached, so that a screen reader comes to the reason. */}
        <button
          type="button"
          aria-pressed={isSelected}
          aria-disabled={disabled || undefined}
          aria-label={label ? undefined : (tooltip ?? value)}
          aria-describedby={reason ? reasonId : undefined}
          title={reasonAsTooltip ? undefined : reason}
          disabled={isControlDisabled}
          onClick={disabled ? undefined : (click) => onPick(value, click)}
          className={segmentVariants({ size, state: isFaint ? 'disabled' : isSelected ? 'selected' : 'other' })}
        >
          {icon}
          {label}
        </button>
      </ConditionalTooltip>
      {reason && (
        <span id={reasonId} className="sr-only">
          {reason}
        </span>
      )}
    </>
  )
}

/** Where the highlight lies: under the selected segment, or shrunk away where it last was. */
function useSlidingHighlight() {
  const control = useRef<HTMLDivElement>(null)
  const [highlight, setHighlight] = useState({ width: 0, offset: 0 })

  // After every draw, since a tooltip that comes or goes puts a new button in the place of the one that was watched.
  useLayoutEffect(() => {
    const buttons = control.current?.querySelectorAll('button') ?? []
    const selectedButton = control.current?.querySelector<HTMLElement>('[aria-pressed="true"]')
    const place = () =>
      setHighlight((current) => {
        const { offsetWidth: width, offsetLeft: offset } = selectedButton ?? { offsetWidth: 0, offsetLeft: current.offset }
        return width === current.width && offset === current.offset ? current : { width, offset }
      })
    // Tells of each button once the page is laid out, and again when a longer translation or a font that arrives late moves them.
    const resizes = new ResizeObserver(place)
    for (const button of buttons) resizes.observe(button)
    return () => resizes.disconnect()
  })

  return { control, highlight }
}
