/*
 * Offers two ways to pick one of a few ready-made filters: a dropdown menu for periods and a
 * segmented control for the rest. Both are controlled, so the caller holds `value`, and a pick
 * only calls `onChange` with the option's value.
 */
import { Calendar } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import {
  CollapsedLabelTooltip,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  ResponsiveToolbarButton,
  SegmentedControl,
  type SegmentedControlSegment
} from '#packages/ui/index.ts'

/**
 * Generic in the option, because the menu needs just a value and a label while the segmented
 * control takes its own segment type.
 */
interface QuickFilter<Option> {
  options: Option[]
  value: string
  onChange: (value: string) => void
}

export type QuickPeriodConfig = QuickFilter<{ value: string; label: string }> & { showTriggerTooltip?: boolean }
export type QuickSelectConfig = QuickFilter<SegmentedControlSegment> & { ariaLabel?: string }

/** A menu of spans of time. */
export function QuickPeriodMenu({
  options,
  value,
  onChange,
  showTriggerTooltip,
  disabled,
  iconOnly
}: QuickPeriodConfig & { disabled: boolean; iconOnly: boolean }) {
  // The button shows the label of the current choice. A value that matches no option is shown as
  // it is, so the button is not left without text.
  const label = options.find((option) => option.value === value)?.label ?? value
  return (
    <DropdownMenu>
      <CollapsedLabelTooltip
        label={translate('pkg-ui:listViewToolbar.timePeriod', 'Time period')}
        isLabelAlwaysHidden={iconOnly}
        disabled={!showTriggerTooltip}
      >
        <DropdownMenuTrigger asChild>
          <ResponsiveToolbarButton icon={Calendar} label={label} disabled={disabled} data-testid="quick-filter-date-picker" />
        </DropdownMenuTrigger>
      </CollapsedLabelTooltip>
      <DropdownMenuContent align="start">
        {options.map((option) => (
          <DropdownMenuItem key={option.value} onSelect={() => onChange(option.value)}>
            {option.label}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** A few choices side by side. */
export function QuickFilterSelect({ options, value, onChange, ariaLabel, disabled }: QuickSelectConfig & { disabled: boolean }) {
  return (
    <SegmentedControl
      size="sm"
      role="group"
      aria-label={ariaLabel}
      data-testid="quick-filter-select"
      segments={options}
      value={value}
      onChange={onChange}
      disabled={disabled}
    />
  )
}
