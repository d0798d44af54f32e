import type { ComponentProps } from 'react'
import { cn, IconButton } from '#packages/ui/index.ts'
import { ControlTooltip } from './control-tooltip.tsx'

interface PanelButtonProps extends Pick<ComponentProps<typeof IconButton>, 'icon' | 'size' | 'disabled' | 'onClick' | 'ref'> {
  label: string
}

/** An icon button in the header of the dock's panel. */
export function PanelButton({ label, size = 'md', ...props }: PanelButtonProps) {
  return (
    <ControlTooltip content={label}>
      {/* A disabled button takes no pointer events, and its tooltip should still show. */}
      <span data-leaves-keyboard className="inline-flex shrink-0">
        <IconButton variant="ghost" size={size} aria-label={label} className={cn('text-secondary', size === 'md' && 'size-7')} {...props} />
      </span>
    </ControlTooltip>
  )
}
