import type { ReactNode } from 'react'
import { useIsMobile } from '../window/use-is-mobile.ts'
import { ConditionalTooltip } from './conditional-tooltip.tsx'

/** Whether a control shows only its icon now: always, or because the window is narrow. */
export function useIsControlLabelHidden(isLabelAlwaysHidden = false): boolean {
  const isMobile = useIsMobile()
  return isLabelAlwaysHidden || isMobile
}

export interface CollapsedLabelTooltipProps {
  label: ReactNode
  isLabelAlwaysHidden?: boolean
  disabled?: boolean
  children: ReactNode
}

/** Gives a control that has dropped its label the label back as a tooltip. */
export function CollapsedLabelTooltip({ label, isLabelAlwaysHidden, disabled = false, children }: CollapsedLabelTooltipProps) {
  const isLabelHidden = useIsControlLabelHidden(isLabelAlwaysHidden)
  return (
    <ConditionalTooltip show={isLabelHidden && !disabled} message={label}>
      {children}
    </ConditionalTooltip>
  )
}
