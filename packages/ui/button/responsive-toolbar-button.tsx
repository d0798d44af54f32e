import { translate } from '#packages/i18n/index.ts'
import { cn } from '../cn.ts'
import type { IconView } from '../icon/icon-view.ts'
import { CollapsedLabelTooltip } from '../tooltip/collapsed-label-tooltip.tsx'
import { hasCount } from './button-count.tsx'
import { Button, type ButtonProps } from './button.tsx'

export interface ResponsiveToolbarButtonProps extends ButtonProps {
  icon: IconView
  label: string
  /** Never shows the label. */
  iconOnly?: boolean
  /** Gives the label back as a tooltip while it is hidden. */
  showTooltip?: boolean
}

/** A toolbar's button, which is only its icon in a narrow window. */
export function ResponsiveToolbarButton({
  icon: Icon,
  label,
  count,
  iconOnly = false,
  showTooltip = false,
  className,
  ...props
}: ResponsiveToolbarButtonProps) {
  const name = hasCount(count)
    ? translate('pkg-ui:responsiveToolbarButton.labelWithCount', '{{label}}, {{n}} applied', { label, n: count })
    : label
  return (
    <CollapsedLabelTooltip label={label} isLabelAlwaysHidden={iconOnly} disabled={!showTooltip}>
      <Button
        variant="ghost"
        size="sm"
        aria-label={name}
        count={count}
        className={cn('h-8 px-2', iconOnly && 'w-8 p-0', className)}
        {...props}
      >
        <Icon aria-hidden />
        {!iconOnly && <span className="hidden md:inline">{label}</span>}
      </Button>
    </CollapsedLabelTooltip>
  )
}
