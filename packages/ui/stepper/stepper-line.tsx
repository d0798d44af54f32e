/*
 * Draws the connector from one step to the next, hidden from assistive technology. `current` gets
 * an SVG line of dashes, the other states a plain bar coloured from a table. The dashes move only
 * if the stepper's context asks for it and reduced motion is not preferred.
 */
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { usePrefersReducedMotion } from '../window/use-prefers-reduced-motion.ts'
import { useStepperContext } from './stepper-context.ts'
import type { StepState } from './stepper-dot.tsx'

/**
 * `current` has no entry, so the component has to branch on it before it looks up a colour.
 */
const colors: Record<Exclude<StepState, 'current'>, string> = {
  complete: 'bg-button-default-default',
  incomplete: 'bg-(--border-default)',
  error: 'bg-(--text-error)'
}

/** The line from a step to the next one: dashed after the current step. */
export function StepperLinePrimitive({ state = 'incomplete', className, ...props }: ComponentProps<'div'> & { state?: StepState }) {
  if (state !== 'current') {
    return <div aria-hidden className={cn('h-px flex-1 transition-colors', colors[state], className)} {...props} />
  }
  return (
    <div aria-hidden className={cn('h-px flex-1', className)} {...props}>
      <DashedLine />
    </div>
  )
}

function DashedLine() {
  const isMarching = useStepperContext()?.animateCurrent ?? false
  const standsStill = usePrefersReducedMotion()
  // A dash and a gap make 8 units together, so an offset of -8 looks just like 0 and the loop
  // repeats without a jump.
  return (
    <svg className="block h-px w-full text-button-default-default">
      <line y1={0.5} x2="100%" y2={0.5} stroke="currentColor" strokeDasharray="4 4">
        {isMarching && !standsStill && <animate attributeName="stroke-dashoffset" from={0} to={-8} dur="2s" repeatCount="indefinite" />}
      </line>
    </svg>
  )
}
