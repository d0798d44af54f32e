import { useEffect, useMemo, useRef, useState } from 'react'
import type { ConditionChanges, Connector } from '../model/condition.ts'
import { findFieldInHierarchy, type FieldNode } from '../model/filter-field.ts'
import { getDefaultOperator, operatorRequiresValue } from '../model/operators.ts'
import {
  addConditionToField,
  addFieldFilter,
  changeFieldGroup,
  createEmptyRegularFilter,
  findFieldGroup,
  getCompleteFilter,
  removeCondition,
  removeFieldFilter,
  resetFieldGroup,
  updateCondition,
  type RegularFilterValue
} from '../model/regular-filter.ts'
import { valueKeys } from './value-keys.ts'

type Notice = (fieldId: string) => void

export interface RegularFilterOptions {
  fields: FieldNode[]
  /** The owner passes back what it was told. Any other value takes the place of the working filter. */
  value?: RegularFilterValue
  /** Told the complete part of the working filter. */
  onChange: (filter: RegularFilterValue) => void
  onFieldAdded?: Notice
  onFieldRemoved?: Notice
  onConditionAdded?: Notice
  onConditionRemoved?: Notice
  onConditionOperatorChanged?: Notice
  onConditionValueChanged?: Notice
  onClearAll?: () => void
}

/** Holds the filter that the user is working on, incomplete conditions and all. */
export function useRegularFilterController({ fields, value, onChange, ...notices }: RegularFilterOptions) {
  const [filter, setFilter] = useState(() => value ?? createEmptyRegularFilter())
  /** Its popover opens by itself. */
  const [newlyAddedFieldId, setNewlyAddedFieldId] = useState<string>()
  /** Ahead of the page: one click may both hand in a typed value and close its popover. */
  const working = useRef(filter)
  const lastOutsideValue = useRef(value)
  const awaitsEcho = useRef(false)

  const store = (next: RegularFilterValue) => {
    working.current = next
    setFilter(next)
  }
  const report = () => {
    awaitsEcho.current = true
    onChange(getCompleteFilter({ filter: working.current, fields }))
  }
  const apply = (next: RegularFilterValue) => {
    store(next)
    report()
  }
  const applyIfChanged = (next: RegularFilterValue) => next !== working.current && apply(next)

  useEffect(() => {
    if (!awaitsEcho.current && value && value !== lastOutsideValue.current) store(value)
    awaitsEcho.current = false
    lastOutsideValue.current = value
  }, [value])

  return {
    filter,
    getWorkingFilter: () => working.current,
    selectedFieldIds: useMemo(() => filter.elements.map(({ fieldId }) => fieldId), [filter]),
    newlyAddedFieldId,
    setNewlyAddedFieldId,

    handleAddNewFieldGroup({ fieldId }: { fieldId: string }) {
      const field = findFieldInHierarchy(fields, fieldId)
      if (!field) return
      store(addFieldFilter({ filter: working.current, fieldId, field }))
      notices.onFieldAdded?.(fieldId)
      if (!operatorRequiresValue(getDefaultOperator(field), field)) report()
      if (field.disableConfigPopover) return
      valueKeys.take()
      // The click that picked the field is not over yet, and would count as one outside the popover.
      setTimeout(() => setNewlyAddedFieldId(fieldId))
    },
    handleRemoveFieldGroup({ fieldId }: { fieldId: string }) {
      apply(removeFieldFilter({ filter: working.current, fieldId }))
      notices.onFieldRemoved?.(fieldId)
    },
    handleUpdateCondition({ fieldId, conditionId, updates }: { fieldId: string; conditionId: string; updates: ConditionChanges }) {
      apply(updateCondition({ filter: working.current, fieldId, conditionId, updates }))
      if (updates.operator !== undefined) notices.onConditionOperatorChanged?.(fieldId)
      if (updates.value !== undefined) notices.onConditionValueChanged?.(fieldId)
    },
    handleAddCondition({ fieldId, operator }: { fieldId: string; operator?: string }) {
      const field = findFieldInHierarchy(fields, fieldId)
      if (!field) return
      store(addConditionToField({ filter: working.current, fieldId, field, operator }))
      notices.onConditionAdded?.(fieldId)
      // Also the next unused operator may be "is blank", which the badge counts at once.
      const added = findFieldGroup({ filter: working.current, fieldId })?.conditions.at(-1)
      if (added && !operatorRequiresValue(added.operator, field)) report()
    },
    handleRemoveCondition({ fieldId, conditionId }: { fieldId: string; conditionId: string }) {
      apply(removeCondition({ filter: working.current, fieldId, conditionId }))
      notices.onConditionRemoved?.(fieldId)
    },
    handleResetFieldGroup({ fieldId }: { fieldId: string }) {
      const field = findFieldInHierarchy(fields, fieldId)
      if (field) applyIfChanged(resetFieldGroup({ filter: working.current, fieldId, field }))
    },
    handleUpdateFieldGroupOperator({ fieldId, operator }: { fieldId: string; operator: Connector }) {
      applyIfChanged(changeFieldGroup({ filter: working.current, fieldId }, () => ({ operator })))
    },
    handleClearAll() {
      apply(createEmptyRegularFilter())
      notices.onClearAll?.()
    },
    handleReplaceFilter: apply
  }
}
