/*
 * Shows the word that links a row to the one before it, and lets the user switch it in one place.
 * Callers get the mode from getOperatorMode by row position and pass it in with the shared
 * connector, so one selector speaks for the whole list. For three rows joined by OR, that gives
 * "Where", a selector set to "Or", and a plain "Or".
 */
import { translate } from '#packages/i18n/index.ts'
import { cn, Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '#packages/ui/index.ts'
import type { Connector } from '../model/condition.ts'

type OperatorMode = 'label' | 'selector' | 'text'

/** The first row has nothing to join, the second chooses for all, and later ones repeat that. */
export function getOperatorMode(position: number): OperatorMode {
  if (position === 0) return 'label'
  return position === 1 ? 'selector' : 'text'
}

interface LogicalOperatorProps {
  mode: OperatorMode
  value: Connector
  onChange: (operator: Connector) => void
  /**
   * Replaces "Where" in label mode and has no effect in the others.
   */
  label?: string
  disabled?: boolean
  className?: string
}

/** The word before a condition: "Where", "And" or "Or". */
export function LogicalOperator({ mode, value, onChange, label, disabled, className }: LogicalOperatorProps) {
  const words = { AND: translate('pkg-ui:logicalOperator.and', 'And'), OR: translate('pkg-ui:logicalOperator.or', 'Or') }
  // In selector mode this word is the accessible name of the trigger, not its visible text.
  const word = mode === 'label' ? (label ?? translate('pkg-ui:logicalOperator.where', 'Where')) : words[value]
  // The fixed width and shrink-0 keep the cells after the word aligned from row to row, whatever
  // the word or mode.
  return (
    <div className={cn('flex h-8 w-17 shrink-0 items-center text-table-cell', className)}>
      {mode === 'selector' ? (
        <Select value={value} onValueChange={onChange} disabled={disabled}>
          <SelectTrigger aria-label={word} className="gap-0 px-2">
            <SelectValue />
          </SelectTrigger>
          <SelectContent>
            <SelectItem value="AND">{words.AND}</SelectItem>
            <SelectItem value="OR">{words.OR}</SelectItem>
          </SelectContent>
        </Select>
      ) : (
        <span className="px-2 text-secondary">{word}</span>
      )}
    </div>
  )
}
