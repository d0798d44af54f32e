import {
  completePartOf,
  createEmptyCondition,
  generateStableId,
  type ConditionChanges,
  type ConditionGroup,
  type RegularFilterCondition
} from './condition.ts'
import type { FieldNode, FilterField } from './filter-field.ts'
import { getDefaultValue, getOperatorsForField } from './operators.ts'

/** The conditions of one field. */
export interface RegularFilterGroup extends ConditionGroup {
  fieldId: string
}

/** The everyday filter of a list: a group for each field that was picked, all of which must hold. No operation changes one. */
export interface RegularFilterValue {
  type: 'root'
  operator: 'AND'
  elements: RegularFilterGroup[]
}

interface OnField {
  filter: RegularFilterValue
  fieldId: string
}

export function createEmptyRegularFilter(): RegularFilterValue {
  return { type: 'root', operator: 'AND', elements: [] }
}

export function findFieldGroup({ filter, fieldId }: OnField): RegularFilterGroup | undefined {
  return filter.elements.find((group) => group.fieldId === fieldId)
}

/** Lays changes over the field's group. Without a group or without changes the filter itself comes back. */
export function changeFieldGroup(
  on: OnField,
  change: (group: RegularFilterGroup) => Partial<RegularFilterGroup> | undefined
): RegularFilterValue {
  const group = findFieldGroup(on)
  const changes = group && change(group)
  if (!changes) return on.filter
  return { ...on.filter, elements: on.filter.elements.map((other) => (other === group ? { ...group, ...changes } : other)) }
}

export function addFieldFilter({ filter, fieldId, field }: OnField & { field: FilterField }): RegularFilterValue {
  const conditions = [createEmptyCondition(field, fieldId)]
  return { ...filter, elements: [...filter.elements, { type: 'group', fieldId, id: `group-${fieldId}`, operator: 'AND', conditions }] }
}

export function removeFieldFilter({ filter, fieldId }: OnField): RegularFilterValue {
  return { ...filter, elements: filter.elements.filter((group) => group.fieldId !== fieldId) }
}

export function getUnusedOperators(field: FilterField, conditions: RegularFilterCondition[]): string[] {
  return getOperatorsForField(field).filter((operator) => !conditions.some((condition) => condition.operator === operator))
}

/** Without an operator the condition gets the first that the group has not used. */
export function addConditionToField({ field, operator, ...on }: OnField & { field: FilterField; operator?: string }): RegularFilterValue {
  return changeFieldGroup(on, ({ conditions }) => {
    const chosen = operator ?? getUnusedOperators(field, conditions)[0]
    return chosen === undefined ? undefined : { conditions: [...conditions, createEmptyCondition(field, on.fieldId, chosen)] }
  })
}

export function removeCondition({ conditionId, ...on }: OnField & { conditionId: string }): RegularFilterValue {
  return changeFieldGroup(on, ({ conditions }) => ({ conditions: conditions.filter(({ id }) => id !== conditionId) }))
}

/** Another operator gives the condition another id. */
export function updateCondition({
  conditionId,
  updates,
  ...on
}: OnField & { conditionId: string; updates: ConditionChanges }): RegularFilterValue {
  return changeFieldGroup(on, ({ conditions }) => {
    const old = conditions.find(({ id }) => id === conditionId)
    if (!old) return undefined
    const updated = { ...old, ...updates }
    const otherIds = conditions.filter((other) => other !== old).map(({ id }) => id)
    if (updated.operator !== old.operator) updated.id = generateStableId(old.fieldId, updated.operator, otherIds)
    return { conditions: conditions.map((other) => (other === old ? updated : other)) }
  })
}

/** Leaves the group its first condition, without a value. */
export function resetFieldGroup({ field, ...on }: OnField & { field: FilterField }): RegularFilterValue {
  return changeFieldGroup(on, ({ conditions: [first] }) => {
    if (!first) return undefined
    const value = Array.isArray(first.value) ? [] : getDefaultValue(field.type)
    return { conditions: [{ ...first, value, ...(Array.isArray(value) && { valueLabels: {} }) }] }
  })
}

/** The part of a filter that can be applied. */
export function getCompleteFilter({ filter, fields }: { filter: RegularFilterValue; fields: FieldNode[] }): RegularFilterValue {
  return { ...filter, elements: filter.elements.flatMap((group) => completePartOf(group, fields)) }
}
