/*
 * Offers a few operators as small buttons, so that one can be picked without opening a list. It
 * keeps no state and hands the chosen operator to the parent.
 */
import { Button } from '#packages/ui/index.ts'
import type { FilterField } from '../model/filter-field.ts'
import { getOperatorLabel } from '../model/operators.ts'

interface SuggestedOperatorButtonsProps {
  field: FilterField
  /**
   * Operators serve as React keys, so the list should hold no duplicates.
   */
  suggestedOperators: string[]
  onOperatorSelect: (operator: string) => void
  disabled?: boolean
}

/** Operators that are one click away. */
export function SuggestedOperatorButtons({ field, suggestedOperators, onOperatorSelect, disabled }: SuggestedOperatorButtonsProps) {
  // Disabled means that the buttons are gone, not greyed out, and no empty row takes up space.
  if (disabled || suggestedOperators.length === 0) return null
  return (
    <div className="flex flex-wrap gap-1.5">
      {suggestedOperators.map((operator) => (
        <Button key={operator} variant="outline" size="xs" className="font-normal" onClick={() => onOperatorSelect(operator)}>
          {getOperatorLabel(operator, field.type, field)}
        </Button>
      ))}
    </div>
  )
}
