/*
 * Draws one row of the setup list from its status: the circle, the title, and what belongs to the
 * step. The description is held back until the step is reached, and the action shows only while it
 * is current. A step that becomes current is also scrolled into view.
 */
import { Check } from 'lucide-react'
import { useRef, type ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'
import { WarningMark } from '../notices.tsx'
import type { StepStatus } from './setup-steps.ts'
import { useStepInView } from './use-step-in-view.ts'

interface SetupStepProps {
  number: number
  status: StepStatus
  title: string
  description: string
  /** Shows while the step is current. */
  action?: ReactNode
  /**
   * Puts a mark before the description, so it has no effect on an upcoming step, whose description
   * is not drawn.
   */
  isWarning?: boolean
  /**
   * Drawn whatever the status is, unlike the action. A caller that wants it only on the current
   * step must check that itself.
   */
  children?: ReactNode
}

const CIRCLES: Record<StepStatus, string> = {
  done: 'bg-success text-success',
  current: 'bg-button-default-default text-inverse',
  upcoming: 'border text-secondary'
}

export function SetupStep({ number, status, title, description, action, isWarning = false, children }: SetupStepProps) {
  const item = useRef<HTMLLIElement>(null)
  useStepInView(item, status === 'current')

  return (
    <li ref={item} aria-current={status === 'current' ? 'step' : undefined} className="flex items-start gap-3 px-4 py-3 text-table-cell">
      <span className={cn('flex size-5 shrink-0 items-center justify-center rounded-full text-x-small font-medium', CIRCLES[status])}>
        {status === 'done' ? <Check role="img" aria-label="Done" className="size-3" /> : number}
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-2 pt-px">
        <div>
          <p className={cn('font-medium', status === 'upcoming' && 'text-secondary')}>{title}</p>
          {status !== 'upcoming' && (
            <p className="text-secondary">
              {isWarning && <WarningMark />}
              {description}
            </p>
          )}
        </div>
        {children}
      </div>
      {status === 'current' && action}
    </li>
  )
}
