import type { ComponentProps, ReactElement, ReactNode } from 'react'
import { Tooltip, TooltipContent, TooltipProvider, TooltipTrigger } from '#packages/ui/index.ts'

interface ControlTooltipProps extends Pick<ComponentProps<typeof TooltipContent>, 'className' | 'aria-label'> {
  content: ReactNode
  delayMs?: number
  /** For a tooltip that says more than the control's name. */
  opensOnFocus?: boolean
  children: ReactElement
}

/** The tooltip of a control in the dock. It stands above, since below is the window's edge. */
export function ControlTooltip({ content, delayMs = 300, opensOnFocus = false, children, ...props }: ControlTooltipProps) {
  return (
    <TooltipProvider delayDuration={delayMs} disableFocusOpen={!opensOnFocus} disableHoverableContent>
      <Tooltip>
        <TooltipTrigger asChild>{children}</TooltipTrigger>
        <TooltipContent side="top" sideOffset={8} {...props}>
          {content}
        </TooltipContent>
      </Tooltip>
    </TooltipProvider>
  )
}
