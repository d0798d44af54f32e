/*
 * Turns the complete conditions of one field into rows, one for each chosen value, and draws them
 * as badges under a heading with their number. It keeps no state: a cross passes the condition's
 * id to the caller, along with the value as text if it is one of several, and the caller changes
 * the filter. The number counts rows and not conditions, so two included stages and one excluded
 * stage give 3.
 */
import { X } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Badge, Button, IconButton, TruncateText } from '#packages/ui/index.ts'
import { isConditionComplete, type RegularFilterCondition } from '../model/condition.ts'
import type { FilterField, ValueLabels } from '../model/filter-field.ts'
import { getOperatorLabel } from '../model/operators.ts'
import { listSelectedValues } from '../model/value-texts.ts'

interface SelectedFiltersProps {
  field: FilterField
  conditions: RegularFilterCondition[]
  /** With the text of the value where it is one of a list. */
  onRemoveValue: (conditionId: string, value?: string) => void
  onClearAll: () => void
  valueLabels?: ValueLabels
  /**
   * Takes away the crosses and the clear button, while the values stay visible.
   */
  readOnly?: boolean
  timezone?: string
}

/** All that is chosen for a field, each value with a cross of its own. */
export function SelectedFilters({ field, conditions, onRemoveValue, onClearAll, valueLabels, readOnly, timezone }: SelectedFiltersProps) {
  // Incomplete conditions are left out, so an operator whose list is still empty gives no row. The
  // field is passed as a list of one because the check looks it up among fields.
  const rows = conditions
    .filter((condition) => isConditionComplete(condition, [field]))
    .flatMap((condition) => {
      const operator = getOperatorLabel(condition.operator, field.type, field)
      // A condition on `demo` and `pilot` gives two rows that share one operator label. The label
      // is spread in last, so it wins over a property of the same name. A row without a display
      // value, as for "is blank", shows the operator alone.
      return listSelectedValues(condition, field, valueLabels, timezone).map((row) => ({ ...row, operator }))
    })
  // Without rows the heading and the clear button go as well.
  if (rows.length === 0) return null
  return (
    <section className="flex flex-col gap-1.5">
      <h4 className="flex items-center gap-1.5 text-caption text-secondary">
        {translate('pkg-ui:selectedFilters.selected', 'Selected')}
        <Badge variant="secondary" size="xs">
          {rows.length}
        </Badge>
      </h4>
      <div className="flex max-h-[40vh] flex-wrap items-center gap-1.5 overflow-y-auto">
        {rows.map(({ id, conditionId, operator, value, displayValue, isMultiValue }) => (
          <Badge key={id} variant="outline" size="default" className="max-w-full gap-1">
            <span className="text-secondary">{operator}</span>
            {displayValue && (
              <TruncateText as="span" text={displayValue} tooltipContent={displayValue} tooltipSide="top" className="font-medium" />
            )}
            {!readOnly && (
              <IconButton
                icon={X}
                variant="ghost"
                size="xs"
                className="-mr-1.5"
                title={
                  displayValue
                    ? translate('pkg-ui:selectedFilters.removeWithValue', 'Remove {{operator}} {{value}}', {
                        operator,
                        value: displayValue
                      })
                    : translate('pkg-ui:selectedFilters.remove', 'Remove {{operator}}', { operator })
                }
                onClick={() => onRemoveValue(conditionId, isMultiValue ? String(value) : undefined)}
              />
            )}
          </Badge>
        ))}
        {!readOnly && (
          <Button
            variant="ghost"
            size="xs"
            className="text-chip text-secondary"
            title={translate('pkg-ui:selectedFilters.clearAllSelectedValues', 'Clear all selected values')}
            onClick={onClearAll}
          >
            {translate('shared:actions.clearFilters', 'Clear filters')}
          </Button>
        )}
      </div>
    </section>
  )
}
