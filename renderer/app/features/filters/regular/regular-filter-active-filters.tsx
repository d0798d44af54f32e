/*
 * Draws one chip for each field group of the working filter, then the button for adding a field,
 * the caller's actions and "Clear filters". A chip is a badge that usually also triggers the panel
 * of its field, and edits in the panel go to the handlers of the context, which change the working
 * filter and so redraw the row. When a panel closes, a field without any complete condition is
 * dropped. Labels loaded by one panel are kept here and shared with the other chips.
 */
import { useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Separator } from '#packages/ui/index.ts'
import { isConditionCompleteHierarchical } from '../model/condition.ts'
import { findFieldInHierarchy, type ValueLabels } from '../model/filter-field.ts'
import { findFieldGroup, type RegularFilterGroup } from '../model/regular-filter.ts'
import { FilterBadge } from './filter-badge.tsx'
import { FilterConfigPopover } from './filter-config-popover.tsx'
import { RegularFilterButton } from './regular-filter-button.tsx'
import { useRegularFilter, type RegularFilterContextValue } from './regular-filter-provider.tsx'

interface RegularFilterActiveFiltersProps {
  /** Stand before "Clear filters". */
  additionalFilterLevelActions?: ReactNode
  /**
   * This or an open advanced filter keeps the row, with its add button and actions, on the page
   * while no field is chosen.
   */
  hasAdvancedFilter?: boolean
  advancedFilterOpen?: boolean
  /**
   * Matters only without additional actions, which bring the separator anyway, and only while
   * there is something to clear.
   */
  showClearAllSeparator?: boolean
}

/** The filter as a row of badges, one for each field. */
export function RegularFilterActiveFilters(props: RegularFilterActiveFiltersProps) {
  const { additionalFilterLevelActions: actions, hasAdvancedFilter, advancedFilterOpen, showClearAllSeparator } = props
  const context = useRegularFilter('RegularFilterActiveFilters')
  const { filter, readOnly } = context
  const [valueLabels, setValueLabels] = useState<ValueLabels>({})
  // Builds on the latest state, so labels arriving from two panels at once don't overwrite each
  // other. The merge is shallow: a later entry replaces an earlier one under the same key.
  const addLabels = (loaded: ValueLabels) => setValueLabels((known) => ({ ...known, ...loaded }))

  const hasGroups = filter.elements.length > 0
  if (!hasGroups && !hasAdvancedFilter && !advancedFilterOpen) return null
  const canClear = hasGroups && !readOnly
  return (
    <div className="flex min-w-0 flex-wrap items-center gap-1.5">
      {filter.elements.map((group) => (
        <FieldChip key={group.id} group={group} context={context} valueLabels={valueLabels} onSetValueLabels={addLabels} />
      ))}
      {!readOnly && <RegularFilterButton iconOnly />}
      {actions}
      {(actions || (showClearAllSeparator && canClear)) && <Separator orientation="vertical" className="ml-1 h-4" />}
      {canClear && (
        <Button variant="ghost" size="xs" className="text-chip text-secondary" onClick={context.handleClearAll}>
          {translate('shared:actions.clearFilters', 'Clear filters')}
        </Button>
      )}
    </div>
  )
}

interface FieldChipProps {
  group: RegularFilterGroup
  context: RegularFilterContextValue
  valueLabels: ValueLabels
  onSetValueLabels: (labels: ValueLabels) => void
}

function FieldChip({ group: { fieldId, conditions, operator: connector }, context, valueLabels, onSetValueLabels }: FieldChipProps) {
  const { fields, readOnly, timezone } = context
  const field = findFieldInHierarchy(fields, fieldId)
  // A group whose field is not among `fields` gets no badge, though it still counts for
  // `hasGroups`.
  if (!field) return null
  const shown = { field, fields, conditions, readOnly, valueLabels, timezone }
  const remove = () => context.handleRemoveFieldGroup({ fieldId })
  const badge = <FilterBadge {...shown} fieldId={fieldId} onRemove={remove} />
  if (field.disableConfigPopover) return badge

  // Passed on as `isNew || undefined`, because a plain false would hold the panel shut, while
  // undefined leaves the popover to its own state.
  const isNew = context.newlyAddedFieldId === fieldId
  const dropIfAbandoned = () => {
    // The panel of a new field is held open by this id, so it closes only once the id is cleared.
    if (isNew) context.setNewlyAddedFieldId(undefined)
    // The closing may just have handed in a typed value, which `conditions` doesn't have yet.
    const group = findFieldGroup({ filter: context.getWorkingFilter(), fieldId })
    // One complete condition saves the group. A group that is already gone is not removed again,
    // which would send `onFieldRemoved` a second time.
    if (group && !group.conditions.some((condition) => isConditionCompleteHierarchical(condition, fields))) remove()
  }
  return (
    <FilterConfigPopover
      {...shown}
      isOpen={isNew || undefined}
      onOpenChange={(open) => !open && dropIfAbandoned()}
      onUpdateCondition={(conditionId, updates) => context.handleUpdateCondition({ fieldId, conditionId, updates })}
      onAddCondition={(operator) => context.handleAddCondition({ fieldId, operator })}
      onRemoveCondition={(conditionId) => context.handleRemoveCondition({ fieldId, conditionId })}
      onResetField={() => context.handleResetFieldGroup({ fieldId })}
      disableAddCondition={field.isSingularCondition}
      onSetValueLabels={onSetValueLabels}
      fieldGroupOperator={connector}
      onUpdateFieldGroupOperator={(operator) => context.handleUpdateFieldGroupOperator({ fieldId, operator })}
      allowOperatorChange={context.allowOperatorChange}
      onAddToAdvancedFilter={context.onAddToAdvancedFilter}
    >
      {badge}
    </FilterConfigPopover>
  )
}
