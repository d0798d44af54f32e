import type { ComponentProps, ReactNode } from 'react'
import { buttonRole } from '../button/button-role.ts'
import { cn } from '../cn.ts'
import { useStepperContext } from './stepper-context.ts'
import { StepperDotPrimitive, type StepState } from './stepper-dot.tsx'
import { StepperLinePrimitive } from './stepper-line.tsx'

/** What a stepper works out for each of its steps. */
export interface StepperLayoutProps {
  /** From 0. */
  position: number
  totalItems: number
  labelMaxWidth: number | string
  isLastItem: boolean
  isOnlyItem: boolean
  leftAlign: boolean
  centerAlign: boolean
  showLine: boolean
  lineState: StepState
}

export interface StepperItemProps extends Partial<StepperLayoutProps>, Omit<ComponentProps<'div'>, 'children'> {
  state?: StepState
  label?: string
  sublabel?: string
  disabled?: boolean
  /** Give something else to draw for the dot or the line that they are handed. */
  renderDot?: (dot: ReactNode) => ReactNode
  renderLine?: (line: ReactNode) => ReactNode
}

/** A step: its dot and the line to the next one. With `onClick` it is a button. */
export function StepperItem({
  state = 'incomplete',
  label,
  sublabel,
  disabled = false,
  labelMaxWidth,
  leftAlign,
  centerAlign,
  isLastItem = false,
  isOnlyItem: _isOnlyItem,
  position: _position,
  totalItems: _totalItems,
  showLine = false,
  lineState = state,
  renderDot = (dot) => dot,
  renderLine = (line) => line,
  onClick,
  onKeyDown,
  className,
  ...props
}: StepperItemProps) {
  const isMinimized = useStepperContext()?.variant === 'minimized'
  const activation = { onClick, onKeyDown, disabled }
  return (
    <div
      aria-current={state === 'current' ? 'step' : undefined}
      className={cn(
        'relative flex items-center',
        !isMinimized && [
          'rounded-md pt-1 pb-10 -outline-offset-1 outline-button-default-default focus-visible:outline',
          !isLastItem && 'min-w-0 flex-1'
        ],
        className
      )}
      // In a minimized stepper the dot is the button, since there is nothing else.
      {...(!isMinimized && buttonRole(activation))}
      {...props}
    >
      {renderDot(
        <StepperDotPrimitive
          state={state}
          label={label}
          sublabel={sublabel}
          labelMaxWidth={labelMaxWidth}
          leftAlign={leftAlign}
          centerAlign={centerAlign}
          {...(isMinimized && activation)}
        />
      )}
      {showLine && !isMinimized && renderLine(<StepperLinePrimitive state={lineState} />)}
    </div>
  )
}
