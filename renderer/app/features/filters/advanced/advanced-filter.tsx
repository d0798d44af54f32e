/*
 * Edits a filter made of single conditions and groups of conditions, joined at the top by one
 * connector. The working filter lives in state here, and the rows and groups below hold no copy of
 * it: they call back with an id and changes. Handlers build the next filter from the current one
 * with the model functions and pass it to edit, which stores it, reports it and then sends the
 * matching notice. The state may hold unfinished rows that the reported filter lacks, so the two
 * can differ. Clearing and seeding are the special cases that keep an empty row on screen.
 */
import { Info, Plus } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, AlertDescription, Button, cn } from '#packages/ui/index.ts'
import { getOperatorMode, LogicalOperator } from '../inputs/logical-operator.tsx'
import {
  addConditionToFilter,
  addGroupToFilter,
  cloneGroupInFilter,
  countConditions,
  createEmptyFilter,
  getValidFilter,
  isFilterEmpty,
  removeConditionFromFilter,
  removeGroupFromFilter,
  updateConditionInFilter,
  updateGroupOperator,
  updateRootOperator,
  type AdvancedFilterValue
} from '../model/filter-groups.ts'
import { isFilterGroup, type Connector } from '../model/condition.ts'
import { FilterCondition, type ConditionRowSettings } from './filter-condition.tsx'
import { FilterGroup } from './filter-group.tsx'

/** Each is called after its edit. */
export interface AdvancedFilterNotices {
  onConditionAdded?: () => void
  /**
   * Covers a condition taken from the top level as well as one taken from a group. Clearing the
   * whole filter calls onClear instead.
   */
  onConditionRemoved?: () => void
  onGroupAdded?: () => void
  onGroupRemoved?: () => void
  /**
   * A clone is announced here and not through onGroupAdded.
   */
  onGroupCloned?: () => void
  onRootOperatorChanged?: (operator: Connector) => void
  /**
   * Hears the new operator but not which group it belongs to.
   */
  onGroupOperatorChanged?: (operator: Connector) => void
}

interface AdvancedFilterProps extends ConditionRowSettings, AdvancedFilterNotices {
  /** Read once, at the start. */
  value?: AdvancedFilterValue
  onChange: (filter: AdvancedFilterValue) => void
  onClear?: () => void
  /**
   * Five if not given. Zero hides the button for adding groups and the limit message, while groups
   * already in the value are still shown.
   */
  maxGroups?: number
  title?: string
  titleClassName?: string
  /** Tells `onChange` the whole filter, where otherwise it hears only what can be applied. */
  preserveIncomplete?: boolean
  /** Begins an empty filter with one empty condition. */
  seedEmptyCondition?: boolean
}

/** The editor of a filter of conditions and groups on any fields. */
export function AdvancedFilter(props: AdvancedFilterProps) {
  const { fields, fieldEmptyMessage, readOnly = false, popoverAlign, renderValueInput, maxGroups = 5, seedEmptyCondition = true } = props
  const { title = translate('pkg-ui:advancedFilter.advancedFilter', 'Advanced filter') } = props
  // The settings that top-level rows and rows inside groups share, spread into both so that they
  // behave alike.
  const rows = { fields, fieldEmptyMessage, readOnly, popoverAlign, renderValueInput }
  // The function form creates the starting filter at mount alone. Later values of the prop are not
  // read, so the parent must change the key to load another filter.
  const [filter, setFilter] = useState(() => props.value ?? createEmptyFilter())
  // Counts groups, not single conditions. With maxGroups 5, the fifth group disables adding,
  // withholds the clone action and shows the message; a value that arrives with 7 groups keeps
  // them.
  const isAtLimit = filter.elements.filter(isFilterGroup).length >= maxGroups

  // The state takes the full next filter even if onChange gets the reduced one, so a row without a
  // value stays on screen while it is being filled in. The notice comes last, when onChange has
  // already run.
  const edit = (next: AdvancedFilterValue, notice?: () => void) => {
    setFilter(next)
    props.onChange(props.preserveIncomplete ? next : getValidFilter(next, fields))
    notice?.()
  }
  const clearAll = () => {
    // Shows one blank row but reports a filter with none, which is why this does not go through
    // edit: there, state and report come from the same filter.
    setFilter(addConditionToFilter(createEmptyFilter()))
    props.onChange(createEmptyFilter())
    props.onClear?.()
  }

  // Limits seeding to once per mounted editor. Without it, a user who removes the last row could
  // get a new one back again and again.
  const wasSeeded = useRef(false)
  // Goes through edit, so onChange is called without a user action, but no onConditionAdded
  // follows. The effect event reads the latest filter and keeps it out of the dependencies.
  const seed = useEffectEvent(() => edit(addConditionToFilter(filter)))
  // Worked out on each render, so a filter that starts with conditions and is emptied later can
  // still get its one seed.
  const needsSeed = seedEmptyCondition && !readOnly && isFilterEmpty(filter)
  useEffect(() => {
    if (!needsSeed || wasSeeded.current) return
    // Set before seed runs, so a repeated run of the effect finds it and stops.
    wasSeeded.current = true
    seed()
  }, [needsSeed])

  // The top-level rows share filter.operator, so the selector in the second row changes the word
  // in the later ones too. Group callbacks add element.id to say where the condition sits, and a
  // top-level condition leaves that argument out. In read-only mode the remove callback is
  // withheld and the buttons below are not drawn.
  return (
    <div className="flex flex-col gap-2">
      {title && <h3 className={cn('text-table-cell font-medium', props.titleClassName)}>{title}</h3>}
      {filter.elements.map((element, position) => (
        <div key={element.id} className="flex gap-2">
          <div className="flex flex-col items-center gap-1">
            <LogicalOperator
              mode={getOperatorMode(position)}
              value={filter.operator}
              onChange={(operator) => edit(updateRootOperator(filter, operator), () => props.onRootOperatorChanged?.(operator))}
              disabled={readOnly}
            />
            {isFilterGroup(element) && position < filter.elements.length - 1 && <span className="flex-1 border-l" />}
          </div>
          {isFilterGroup(element) ? (
            <FilterGroup
              {...rows}
              group={element}
              onUpdateCondition={(id, changes) => edit(updateConditionInFilter(filter, id, changes, element.id))}
              onRemoveCondition={(id) => edit(removeConditionFromFilter(filter, id, element.id), props.onConditionRemoved)}
              onAddCondition={() => edit(addConditionToFilter(filter, element.id), props.onConditionAdded)}
              onRemoveGroup={() => edit(removeGroupFromFilter(filter, element.id), props.onGroupRemoved)}
              onCloneGroup={isAtLimit ? undefined : () => edit(cloneGroupInFilter(filter, element.id), props.onGroupCloned)}
              onUpdateOperator={(operator) =>
                edit(updateGroupOperator(filter, element.id, operator), () => props.onGroupOperatorChanged?.(operator))
              }
            />
          ) : (
            <FilterCondition
              {...rows}
              condition={element}
              onChange={(changes) => edit(updateConditionInFilter(filter, element.id, changes))}
              onRemove={readOnly ? undefined : () => edit(removeConditionFromFilter(filter, element.id), props.onConditionRemoved)}
            />
          )}
        </div>
      ))}
      {!readOnly && (
        <div className="flex gap-1 *:text-secondary">
          <Button variant="ghost" size="sm" onClick={() => edit(addConditionToFilter(filter), props.onConditionAdded)}>
            <Plus aria-hidden />
            {translate('pkg-ui:advancedFilter.addCondition', 'Add condition')}
          </Button>
          {maxGroups > 0 && (
            <Button variant="ghost" size="sm" disabled={isAtLimit} onClick={() => edit(addGroupToFilter(filter), props.onGroupAdded)}>
              <Plus aria-hidden />
              {translate('pkg-ui:advancedFilter.addGroup', 'Add group')}
            </Button>
          )}
          {countConditions(filter) > 1 && (
            <Button variant="ghost" size="sm" className="ml-auto" onClick={clearAll}>
              {translate('pkg-ui:advancedFilter.clearAll', 'Clear all')}
            </Button>
          )}
        </div>
      )}
      {!readOnly && maxGroups > 0 && isAtLimit && (
        <Alert>
          <Info aria-hidden />
          <AlertDescription>
            {translate(
              'pkg-ui:advancedFilter.groupLimitReached',
              'Group limit reached. Remove a group to add another or use conditions inside a group instead.'
            )}
          </AlertDescription>
        </Alert>
      )}
    </div>
  )
}
