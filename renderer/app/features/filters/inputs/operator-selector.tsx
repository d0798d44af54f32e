/*
 * Offers the operators that suit a field, or a bare field type, in a combobox without search. The
 * options are worked out on each render from the field, the current value and the operators used
 * elsewhere, and a choice goes straight to the parent.
 */
import { translate } from '#packages/i18n/index.ts'
import { Combobox } from '#packages/ui/index.ts'
import type { FilterField, FilterFieldType } from '../model/filter-field.ts'
import { getOperatorLabel, getOperatorsForField } from '../model/operators.ts'

interface OperatorSelectorProps {
  field?: FilterField
  /** Counts where there is no field. */
  fieldType?: FilterFieldType
  /**
   * Shown as chosen only if a type is known, since operators have no labels to show without one.
   */
  value?: string
  onChange: (operator: string) => void
  /** Other conditions have these, so they are not offered. */
  usedOperators?: string[]
  disabled?: boolean
  className?: string
  popoverAlign?: 'start' | 'end'
}

export function OperatorSelector({ field, fieldType, value, onChange, usedOperators = [], disabled, ...props }: OperatorSelectorProps) {
  const type = field?.type ?? fieldType
  // The current operator stays on offer even if it is listed as used, or the row could not show
  // its own choice. With a, b and c available, value a and used a and b, the list is a and c.
  const options = (type ? getOperatorsForField(field ?? { type }) : [])
    .filter((operator) => operator === value || !usedOperators.includes(operator))
    .map((operator) => ({ value: operator, label: getOperatorLabel(operator, type, field) }))
  // An emptied selection is ignored, so an operator can be replaced but not removed. With no
  // options the control is disabled.
  return (
    <Combobox
      {...props}
      mode="single"
      options={options}
      value={value && type ? [value] : []}
      onValueChange={([chosen]) => typeof chosen === 'string' && onChange(chosen)}
      disabled={disabled || options.length === 0}
      placeholder={
        type
          ? translate('pkg-ui:operatorSelector.selectOperator', 'Select operator...')
          : translate('pkg-ui:operatorSelector.selectFieldFirst', 'Select field first')
      }
      showSearch={false}
      scrollShadow="both"
    />
  )
}
