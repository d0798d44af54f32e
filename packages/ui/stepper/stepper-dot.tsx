/*
 * Draws one step of a stepper as a dot whose colours and mark come from its state. The surrounding
 * stepper's context decides between a label under the dot and a smaller dot that tells its label
 * in a tooltip. The dot is built first and then handed to the tooltip wrapper, which is asked to
 * show only in the minimized form.
 */
import { Check } from 'lucide-react'
import type { ComponentProps } from 'react'
import { buttonRole } from '../button/button-role.ts'
import { cn } from '../cn.ts'
import { ConditionalTooltip } from '../tooltip/conditional-tooltip.tsx'
import { TruncateText } from '../truncate-text/truncate-text.tsx'
import { usePrefersReducedMotion } from '../window/use-prefers-reduced-motion.ts'
import { useStepperContext } from './stepper-context.ts'

export type StepState = 'complete' | 'current' | 'incomplete' | 'error'

/**
 * The Record type makes the compiler ask for an entry here when a state is added to StepState.
 */
const looks: Record<StepState, { dot: string; label: string; sublabel: string }> = {
  complete: {
    dot: 'border border-button-default-default bg-button-default-default text-inverse',
    label: 'font-medium text-primary',
    sublabel: 'text-secondary'
  },
  current: {
    dot: 'border-2 border-(--text-inverse) bg-button-default-default ring-1 ring-button-default-default',
    label: 'font-medium text-primary',
    sublabel: 'text-secondary'
  },
  incomplete: { dot: 'border bg-primary', label: 'text-secondary', sublabel: 'text-secondary' },
  error: { dot: 'border border-(--text-error) bg-primary text-error', label: 'font-medium text-error', sublabel: 'text-error' }
}

export interface StepperDotPrimitiveProps extends Omit<ComponentProps<'div'>, 'children'> {
  state?: StepState
  label?: string
  sublabel?: string
  /**
   * Limits the label and the sublabel alike; it has no effect in a minimized stepper, where
   * neither is drawn under the dot.
   */
  labelMaxWidth?: number | string
  /** The label reaches back from the dot. */
  leftAlign?: boolean
  /** The label is centred under the dot. */
  centerAlign?: boolean
  disabled?: boolean
}

/** The dot of a step with its label: under it, or in a minimized stepper on hover. */
export function StepperDotPrimitive({
  state = 'incomplete',
  label,
  sublabel,
  labelMaxWidth,
  leftAlign = false,
  centerAlign = false,
  disabled = false,
  onClick,
  onKeyDown,
  className,
  ...props
}: StepperDotPrimitiveProps) {
  // Outside a stepper the context is undefined, and the empty object lets these defaults apply, so
  // a dot also works alone.
  const { variant = 'default', wrapLabels = false, animateCurrent = false } = useStepperContext() ?? {}
  const isMinimized = variant === 'minimized'
  // A sublabel alone is enough to count as a label.
  const hasLabel = Boolean(label || sublabel)
  const look = looks[state]
  // The order of the spreads matters, as a later one wins: the image role and name first, then
  // what buttonRole returns, then the caller's props. The name is needed because a minimized dot
  // has no visible text: 'Upload' with 'Two files' becomes "Upload, Two files", and a missing part
  // leaves no comma. The label below is positioned absolutely, so its width does not push
  // neighbouring dots apart. If both alignments are set, leftAlign wins.
  const dot = (
    <div
      className={cn(
        'relative shrink-0 rounded-full outline-offset-2 outline-button-default-default focus-visible:outline',
        isMinimized ? 'size-3.5' : 'size-3',
        className
      )}
      {...(isMinimized && hasLabel && { role: 'img', 'aria-label': [label, sublabel].filter(Boolean).join(', ') })}
      {...buttonRole({ onClick, onKeyDown, disabled })}
      {...props}
    >
      <span className={cn('flex size-full items-center justify-center rounded-full transition-all', look.dot)}>
        {state === 'complete' && <Check aria-hidden size={8} strokeWidth={4} />}
        {state === 'error' && (
          <span aria-hidden className="text-[6px] leading-none font-medium">
            !
          </span>
        )}
      </span>
      {state === 'current' && animateCurrent && <Pulse />}
      {hasLabel && !isMinimized && (
        <div
          className={cn(
            'absolute top-5 flex w-max flex-col text-x-small',
            leftAlign ? 'right-0 items-end text-right' : centerAlign ? 'left-1/2 -translate-x-1/2 items-center text-center' : 'left-0'
          )}
        >
          <TruncateText
            text={label}
            maxWidth={labelMaxWidth}
            singleLine={!wrapLabels}
            className={cn('leading-4 transition-colors', look.label, wrapLabels && 'line-clamp-2 whitespace-pre-line')}
          />
          {sublabel && <TruncateText text={sublabel} maxWidth={labelMaxWidth} className={cn('transition-colors', look.sublabel)} />}
        </div>
      )}
    </div>
  )
  return (
    <ConditionalTooltip
      show={isMinimized && hasLabel}
      message={
        <div className="text-x-small">
          <p className="font-medium">{label}</p>
          {sublabel && <p>{sublabel}</p>}
        </div>
      }
    >
      {dot}
    </ConditionalTooltip>
  )
}

function Pulse() {
  // With reduced motion the disc stays in place without growing or fading. It lets the pointer
  // through, so it does not block a press on the dot.
  const standsStill = usePrefersReducedMotion()
  return (
    <span
      aria-hidden
      className={cn(
        'pointer-events-none absolute inset-0 rounded-full bg-button-default-default',
        !standsStill && 'animate-ping [animation-duration:2s]'
      )}
    />
  )
}
