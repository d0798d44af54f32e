/*
 * Draws the editor for the conditions of one field: the chosen values of list operators, a row for
 * each condition, suggested operators and the actions below. It keeps no state. Each change goes
 * up through a callback and comes back as new conditions in the props. The model functions decide
 * what is complete, which operators are unused and what is left of a value when the operator
 * changes. When read-only, the inputs are disabled and the actions and the rows' remove buttons
 * are gone.
 */
import { Plus, Trash2 } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, cn, ConditionalTooltip, IconButton, type IconView } from '#packages/ui/index.ts'
import { omitKeys } from '../../../base/lists/omit-keys.ts'
import { CELL_CONTROL, CELLS_FRAME } from '../inputs/condition-cells.ts'
import { LogicalOperator } from '../inputs/logical-operator.tsx'
import { OperatorSelector } from '../inputs/operator-selector.tsx'
import { SuggestedOperatorButtons } from '../inputs/suggested-operator-buttons.tsx'
import { ValueInput } from '../inputs/value-input.tsx'
import {
  clearValueOnOperatorChange,
  isConditionCompleteHierarchical,
  type ConditionChanges,
  type Connector,
  type RegularFilterCondition
} from '../model/condition.ts'
import type { FieldNode, FilterField, ValueLabels } from '../model/filter-field.ts'
import { findCustomOperator, getDefaultValue, operatorRequiresValue } from '../model/operators.ts'
import { getUnusedOperators } from '../model/regular-filter.ts'
import { SelectedFilters } from './selected-filters.tsx'

export interface FieldConditionsProps {
  field: FilterField
  fields: FieldNode[]
  conditions: RegularFilterCondition[]
  onUpdateCondition: (conditionId: string, updates: ConditionChanges) => void
  onAddCondition: (operator?: string) => void
  onRemoveCondition: (conditionId: string) => void
  onResetField: () => void
  onClearFilter?: () => void
  onAddToAdvancedFilter?: (fieldId: string) => void
  /**
   * One connector holds for all the conditions of the field, so there is no way to mix them
   * between rows.
   */
  fieldGroupOperator: Connector
  onUpdateFieldGroupOperator: (operator: Connector) => void
  /**
   * Concerns the connector between the rows, not the operators within them. It counts as true when
   * left out.
   */
  allowOperatorChange?: boolean
  readOnly?: boolean
  /**
   * The button for a further condition stays visible but is disabled, with the reason in its
   * tooltip.
   */
  disableAddCondition?: boolean
  /** The labels that editors have loaded so far. */
  valueLabels?: ValueLabels
  onSetValueLabels?: (labels: ValueLabels) => void
  timezone?: string
}

/** What is chosen for one field, a row for each condition, and the ways to more. */
export function FieldConditions(props: FieldConditionsProps) {
  const { field, fields, conditions, onUpdateCondition, onAddCondition, onRemoveCondition, readOnly = false } = props

  // Takes one entry out of a list or, without a text, the whole value. Removing "b" from ["a",
  // "b"] leaves ["a"] and passes on the labels without that of "b". If nothing is left, the
  // condition itself goes when there are others, while a sole condition stays with an emptied
  // value, so that the field keeps a row to edit.
  const removeValue = (conditionId: string, text?: string) => {
    const condition = conditions.find(({ id }) => id === conditionId)
    if (!condition) return
    // Entries are compared as text, so duplicates go together, and the number 1 goes with "1". The
    // result is undefined when no text is given or the value is not a list.
    const rest =
      text !== undefined && Array.isArray(condition.value) ? condition.value.filter((entry) => String(entry) !== text) : undefined
    if (rest?.length) onUpdateCondition(conditionId, { value: rest, valueLabels: omitKeys(condition.valueLabels ?? {}, [text!]) })
    else if (conditions.length > 1) onRemoveCondition(conditionId)
    else onUpdateCondition(conditionId, rest ? { value: [], valueLabels: {} } : { value: getDefaultValue(field.type) })
  }
  // An unfinished last row takes over the suggested operator, so that a click does not leave it
  // behind and add another. With a complete last row, or with no rows, a new condition is added.
  // Unfinished rows further up are not looked at.
  const takeSuggestion = (operator: string) => {
    const last = conditions.at(-1)
    if (last && !isConditionCompleteHierarchical(last, fields)) onUpdateCondition(last.id, { operator })
    else onAddCondition(operator)
  }

  // Both filters below need an operator that findCustomOperator finds. Those that expect a list
  // have their values shown above the rows, and those marked as suggested and still unused are
  // offered under them. An operator that is not found appears in neither place.
  return (
    <>
      <SelectedFilters
        field={field}
        conditions={conditions.filter(({ operator }) => findCustomOperator(operator, field)?.expectsArray)}
        onRemoveValue={removeValue}
        onClearAll={props.onResetField}
        valueLabels={props.valueLabels}
        readOnly={readOnly}
        timezone={props.timezone}
      />
      <div className="flex flex-col gap-2">
        {conditions.map((condition, index) => (
          // A condition's id changes with its operator, and a new row would lose the focus.
          <ConditionRow key={index} {...props} condition={condition} position={index} />
        ))}
      </div>
      <SuggestedOperatorButtons
        field={field}
        suggestedOperators={getUnusedOperators(field, conditions).filter((operator) => findCustomOperator(operator, field)?.suggested)}
        onOperatorSelect={takeSuggestion}
        disabled={readOnly}
      />
      {!readOnly && <Actions {...props} />}
    </>
  )
}

/**
 * The first row has no connector in front. The second one carries the selector, if changes are
 * allowed, and the rows after it repeat the shared choice as text.
 */
function ConditionRow({ condition, position, ...props }: FieldConditionsProps & { condition: RegularFilterCondition; position: number }) {
  const { field, conditions, onUpdateCondition, allowOperatorChange = true, readOnly } = props
  const { id, operator, value } = condition
  // Affects only the width of the frame here. ValueInput is drawn in either case and is given the
  // operator.
  const takesValue = operatorRequiresValue(operator, field)
  const changeOperator = (next: string) => {
    // Choosing the same operator again must not touch the value. Otherwise operator and value go
    // up in a single update, because the condition's id changes with the operator and a second
    // call would still carry the old id.
    if (next !== operator) onUpdateCondition(id, { operator: next, value: clearValueOnOperatorChange(next, value, field) })
  }
  // The remove button appears from two rows on, so a sole condition cannot be removed from its
  // row.
  return (
    <div className="flex items-center gap-2">
      {position > 0 && (
        <LogicalOperator
          mode={position === 1 && allowOperatorChange ? 'selector' : 'text'}
          value={props.fieldGroupOperator}
          onChange={props.onUpdateFieldGroupOperator}
          disabled={readOnly}
        />
      )}
      <div className={cn(CELLS_FRAME, takesValue && 'flex-1')}>
        {!field.hideOperatorSelector && (
          <div className="shrink-0">
            <OperatorSelector
              field={field}
              value={operator}
              onChange={changeOperator}
              usedOperators={conditions.map((other) => other.operator)}
              disabled={readOnly}
              className={CELL_CONTROL}
            />
          </div>
        )}
        <ValueInput
          field={field}
          operator={operator}
          value={value}
          onChange={(next, valueLabels) => onUpdateCondition(id, { value: next, valueLabels })}
          onValueLabelsLoaded={props.onSetValueLabels}
          disabled={readOnly}
          className={CELL_CONTROL}
        />
      </div>
      {conditions.length > 1 && !readOnly && (
        <IconButton
          icon={Trash2}
          variant="ghost"
          size="md"
          className="ml-auto text-secondary"
          tooltip={translate('pkg-ui:filterConfigPopover.removeCondition', 'Remove condition')}
          onClick={() => props.onRemoveCondition(id)}
        />
      )}
    </div>
  )
}

function Actions({
  field,
  fields,
  conditions,
  onAddCondition,
  onClearFilter,
  onAddToAdvancedFilter,
  disableAddCondition
}: FieldConditionsProps) {
  // One complete condition is enough for both actions that depend on it. Without one, clearing is
  // not shown at all, while adding to the advanced filter stays visible and tells what is needed.
  const hasCompleteCondition = conditions.some((condition) => isConditionCompleteHierarchical(condition, fields))
  // Holds the reason as text, or false if nothing stands in the way. The caller's own ban is
  // checked first, so a single reason is shown even when the operators are used up too.
  const whyNoMore = disableAddCondition
    ? translate('pkg-ui:filterConfigPopover.noAdditionalConditions', 'Additional conditions not available for this filter type')
    : getUnusedOperators(field, conditions).length === 0 &&
      translate('pkg-ui:filterConfigPopover.allOperatorsUsed', 'All operators have been used')
  return (
    <div className="-mx-3 -mb-1.5 flex flex-wrap gap-1 border-t px-1.5 pt-1.5">
      {onClearFilter && hasCompleteCondition && (
        <Action icon={Trash2} label={translate('pkg-ui:filterConfigPopover.clearFilter', 'Clear filter')} onClick={onClearFilter} />
      )}
      <Action
        icon={Plus}
        label={translate('pkg-ui:filterConfigPopover.addCondition', 'Add condition')}
        whyNot={whyNoMore}
        onClick={onAddCondition}
      />
      {onAddToAdvancedFilter && (
        <Action
          icon={Plus}
          label={translate('pkg-ui:filterConfigPopover.addToAdvancedFilter', 'Add to advanced filter')}
          whyNot={
            !hasCompleteCondition &&
            translate('pkg-ui:filterConfigPopover.completeOneCondition', 'Complete at least one condition to add to advanced filter')
          }
          onClick={() => onAddToAdvancedFilter(field.id)}
        />
      )}
    </div>
  )
}

/**
 * The reason is also the switch: any text disables the button and becomes its tooltip. The click
 * handler is called without arguments, since onAddCondition would otherwise take the click event
 * for its optional operator.
 */
function Action({ icon: Icon, label, whyNot, onClick }: { icon: IconView; label: string; whyNot?: string | false; onClick: () => void }) {
  return (
    <ConditionalTooltip show={Boolean(whyNot)} message={whyNot}>
      {/* A disabled button hears nothing of the pointer. */}
      <span>
        <Button variant="ghost" size="sm" className="px-1.5 text-secondary" disabled={Boolean(whyNot)} onClick={() => onClick()}>
          <Icon aria-hidden />
          {label}
        </Button>
      </span>
    </ConditionalTooltip>
  )
}
