/*
 * Draws one group of a filter as a bordered box with a heading, its condition rows and a button to
 * add another. It holds no state: the parent passes the group and gets every action back through
 * callbacks, with the condition's id where one row is meant. The group's single connector decides
 * both the heading and the words before the rows. Groups do not nest, as the rows are plain
 * conditions.
 */
import { Copy, Plus, Trash2 } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { Button, IconButton } from '#packages/ui/index.ts'
import { getOperatorMode, LogicalOperator } from '../inputs/logical-operator.tsx'
import type { AdvancedFilterGroup } from '../model/filter-groups.ts'
import type { ConditionChanges, Connector } from '../model/condition.ts'
import { FilterCondition, type ConditionRowSettings } from './filter-condition.tsx'

interface FilterGroupProps extends ConditionRowSettings {
  group: AdvancedFilterGroup
  /**
   * Gets the id apart from the changes, so the parent can find the row without relying on an id
   * inside them.
   */
  onUpdateCondition: (conditionId: string, changes: ConditionChanges) => void
  onRemoveCondition: (conditionId: string) => void
  onAddCondition: () => void
  onRemoveGroup: () => void
  /**
   * Left out by the parent when no further group is allowed, and the clone button then disappears.
   */
  onCloneGroup?: () => void
  /**
   * Sets the connector for the whole group, not for the row where it was chosen.
   */
  onUpdateOperator: (operator: Connector) => void
}

/** A box of conditions that one connector joins. */
export function FilterGroup(props: FilterGroupProps) {
  // Whatever is not named here lands in settings and is spread into each row, so a new row setting
  // reaches the rows with no change here. A new callback of the group itself should be named, or
  // it would be passed to the rows.
  const { group, onUpdateCondition, onRemoveCondition, onAddCondition, onRemoveGroup, onCloneGroup, onUpdateOperator, ...settings } = props
  const { readOnly } = settings
  // The as const keeps the literal types that the button's variant and size props expect.
  const look = { variant: 'ghost', size: 'md', className: 'text-secondary' } as const
  // In read-only mode the clone, remove and add buttons are absent and the connector is disabled,
  // while the heading and rows stay. The selector appears from the second condition on, since a
  // single one has nothing to join.
  return (
    <div className="flex min-w-0 flex-1 flex-col gap-2 rounded-container border bg-tertiary/30 p-2">
      <div className="flex h-8 items-center">
        <p className="mr-auto px-2 text-table-cell text-secondary">
          {group.operator === 'OR'
            ? translate('pkg-ui:filterGroup.anyTrue', 'Any of the following are true...')
            : translate('pkg-ui:filterGroup.allTrue', 'All of the following are true...')}
        </p>
        {!readOnly && onCloneGroup && (
          <IconButton {...look} icon={Copy} tooltip={translate('pkg-ui:filterGroup.cloneGroup', 'Clone group')} onClick={onCloneGroup} />
        )}
        {!readOnly && (
          <IconButton
            {...look}
            icon={Trash2}
            tooltip={translate('pkg-ui:filterGroup.removeGroup', 'Remove group')}
            onClick={onRemoveGroup}
          />
        )}
      </div>
      {group.conditions.map((condition, position) => (
        <div key={condition.id} className="flex gap-2">
          <LogicalOperator mode={getOperatorMode(position)} value={group.operator} onChange={onUpdateOperator} disabled={readOnly} />
          <FilterCondition
            {...settings}
            condition={condition}
            onChange={(changes) => onUpdateCondition(condition.id, changes)}
            onRemove={readOnly ? undefined : () => onRemoveCondition(condition.id)}
          />
        </div>
      ))}
      {!readOnly && (
        <Button variant="ghost" size="sm" className="self-start text-secondary" onClick={onAddCondition}>
          <Plus aria-hidden />
          {translate('pkg-ui:filterGroup.addCondition', 'Add condition')}
        </Button>
      )}
    </div>
  )
}
