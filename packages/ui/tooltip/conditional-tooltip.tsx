import type { ReactNode } from 'react'
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip.tsx'

export interface ConditionalTooltipProps {
  children: ReactNode
  show: boolean
  message: ReactNode
  asChild?: boolean
  className?: string
}

/** Gives its child a tooltip that opens at once, but only while there is something to say. */
export function ConditionalTooltip({ children, show, message, asChild = true, className }: ConditionalTooltipProps) {
  if (!show) return children
  return (
    <Tooltip delayDuration={0}>
      <TooltipTrigger asChild={asChild} className={className}>
        {children}
      </TooltipTrigger>
      <TooltipContent>{typeof message === 'string' ? <p>{message}</p> : message}</TooltipContent>
    </Tooltip>
  )
}
