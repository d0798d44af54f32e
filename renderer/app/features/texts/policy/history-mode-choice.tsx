/*
 * Draws one radio button for each mode that describeHistoryModeOptions returns and reports a pick
 * through onChange. The component keeps no choice of its own: the caller holds value and has to
 * pass the new mode back in, or the old one stays selected.
 */
import { useId } from 'react'
import { Label, RadioGroup, RadioGroupItem } from '#packages/ui/index.ts'
import type { HistoryMode } from '#shared/texts/sync-policy.ts'
import { describeHistoryModeOptions } from './history-mode.ts'

interface HistoryModeChoiceProps {
  value: HistoryMode
  onChange: (mode: HistoryMode) => void
  /**
   * Changes only the wording of the include_earlier option, not which options there are.
   */
  wasSyncedBefore?: boolean
  disabled?: boolean
  label: string
}

/** Whether a chat that is turned on brings its earlier messages along. */
export function HistoryModeChoice({ value, onChange, wasSyncedBefore = false, disabled = false, label }: HistoryModeChoiceProps) {
  // Several of these groups can be on one page, as with the prompt cards; the id ties each label
  // to the radio button of its own group.
  const id = useId()
  return (
    <RadioGroup aria-label={label} value={value} disabled={disabled} onValueChange={(mode) => onChange(mode as HistoryMode)}>
      {describeHistoryModeOptions({ wasSyncedBefore }).map(({ mode, title, description }) => (
        <div key={mode} className="flex items-start gap-2">
          <RadioGroupItem id={`${id}-${mode}`} value={mode} variant="dot" size="sm" className="mt-0.5 border-(--text-secondary)" />
          <Label htmlFor={`${id}-${mode}`} className="flex flex-col text-table-cell">
            {title} <span className="font-normal text-secondary">{description}</span>
          </Label>
        </div>
      ))}
    </RadioGroup>
  )
}
