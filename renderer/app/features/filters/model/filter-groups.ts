/*
 * Edits an advanced filter by building a new one: changed parts are copied and the rest is shared
 * with the old filter, so callers must go on with the returned value. Most edits pass through two
 * helpers, one that drops elements of the root and one that lays changes over a single group.
 * Where a group id is optional, leaving it out means the conditions directly under the root.
 * Unfinished conditions may stay in the filter while it is edited; getValidFilter takes out what
 * can be applied.
 */
import {
  completePartOf,
  createEmptyCondition,
  generateId,
  isConditionCompleteHierarchical,
  isFilterCondition,
  isFilterGroup,
  type ConditionChanges,
  type ConditionGroup,
  type Connector,
  type RegularFilterCondition
} from './condition.ts'
import type { FieldNode, FilterFieldType } from './filter-field.ts'

export type AdvancedFilterGroup = ConditionGroup
type Element = AdvancedFilterGroup | RegularFilterCondition

/** Conditions and groups of conditions in any order, on any fields. Groups don't nest. No operation changes one. */
export interface AdvancedFilterValue {
  type: 'root'
  operator: Connector
  elements: Element[]
}

export function createEmptyFilter(): AdvancedFilterValue {
  return { type: 'root', operator: 'AND', elements: [] }
}

export function createFilterGroup(operator: Connector = 'AND'): AdvancedFilterGroup {
  return { type: 'group', id: generateId(), operator, conditions: [] }
}

export function addConditionToFilter(
  filter: AdvancedFilterValue,
  groupId?: string,
  fieldType: FilterFieldType = 'text'
): AdvancedFilterValue {
  const added = createEmptyCondition(fieldType)
  if (!groupId) return { ...filter, elements: [...filter.elements, added] }
  // With an id that matches no group the new condition goes nowhere, and the result has the same
  // elements as before.
  return changeGroup(filter, groupId, ({ conditions }) => ({ conditions: [...conditions, added] }))
}

/** Groups that are empty afterwards go too. */
export function removeConditionFromFilter(filter: AdvancedFilterValue, conditionId: string, groupId?: string): AdvancedFilterValue {
  // Groups pass whatever their id, so a condition inside a group can be removed only by naming
  // that group.
  if (!groupId) return keep(filter, (element) => isFilterGroup(element) || element.id !== conditionId)
  const without = changeGroup(filter, groupId, ({ conditions }) => ({ conditions: conditions.filter(({ id }) => id !== conditionId) }))
  // This sweeps every group, not just the named one, so a group that was already empty disappears
  // as well.
  return keep(without, (element) => isFilterCondition(element) || element.conditions.length > 0)
}

export function updateConditionInFilter(
  filter: AdvancedFilterValue,
  conditionId: string,
  changes: ConditionChanges,
  groupId?: string
): AdvancedFilterValue {
  // The id is not derived anew when the operator changes, unlike in updateCondition of the regular
  // filter.
  const update = (condition: RegularFilterCondition) => (condition.id === conditionId ? { ...condition, ...changes } : condition)
  if (groupId) return changeGroup(filter, groupId, ({ conditions }) => ({ conditions: conditions.map(update) }))
  return { ...filter, elements: filter.elements.map((element) => (isFilterCondition(element) ? update(element) : element)) }
}

export function addGroupToFilter(filter: AdvancedFilterValue): AdvancedFilterValue {
  // The group starts with one text condition because an empty group would vanish at the next
  // removal from any group.
  return { ...filter, elements: [...filter.elements, { ...createFilterGroup(), conditions: [createEmptyCondition('text')] }] }
}

export function removeGroupFromFilter(filter: AdvancedFilterValue, groupId: string): AdvancedFilterValue {
  return keep(filter, (element) => isFilterCondition(element) || element.id !== groupId)
}

export function cloneGroupInFilter(filter: AdvancedFilterValue, groupId: string): AdvancedFilterValue {
  const group = filter.elements.filter(isFilterGroup).find(({ id }) => id === groupId)
  if (!group) return filter
  // The deep copy keeps list values from being shared with the original. The new id must come
  // after the spread to replace the copied one, since updates and removals find conditions by id.
  const conditions = group.conditions.map((condition) => ({ ...structuredClone(condition), id: generateId() }))
  const clone = { ...createFilterGroup(group.operator), conditions }
  // The clone lands right behind its original: a group at index 1 gets its copy at index 2, and
  // later elements move up by one. The search by identity works because the group was taken from
  // this same array.
  return { ...filter, elements: filter.elements.toSpliced(filter.elements.indexOf(group) + 1, 0, clone) }
}

export function updateGroupOperator(filter: AdvancedFilterValue, groupId: string, operator: Connector): AdvancedFilterValue {
  return changeGroup(filter, groupId, () => ({ operator }))
}

export function updateRootOperator(filter: AdvancedFilterValue, operator: Connector): AdvancedFilterValue {
  return { ...filter, operator }
}

export function isFilterEmpty(filter: AdvancedFilterValue): boolean {
  // Looks at elements, not conditions: a filter that holds just an empty group is not empty here,
  // though countConditions gives 0.
  return filter.elements.length === 0
}

export function countConditions(filter: AdvancedFilterValue): number {
  // A group counts for its conditions and not for itself, so one loose condition and a group of
  // two make 3.
  return filter.elements.flatMap((element) => (isFilterGroup(element) ? element.conditions : [element])).length
}

export function getValidConditionCount(filter: AdvancedFilterValue, fields: FieldNode[]): number {
  return countConditions(getValidFilter(filter, fields))
}

/** The part of a filter that can be applied. */
export function getValidFilter(filter: AdvancedFilterValue, fields: FieldNode[]): AdvancedFilterValue {
  // Both branches give a list, so an element with nothing to apply yields an empty one and flatMap
  // leaves it out.
  const validPartOf = (element: Element): Element[] => {
    if (isFilterGroup(element)) return completePartOf(element, fields)
    return isConditionCompleteHierarchical(element, fields) ? [element] : []
  }
  return { ...filter, elements: filter.elements.flatMap(validPartOf) }
}

function keep(filter: AdvancedFilterValue, stays: (element: Element) => boolean): AdvancedFilterValue {
  return { ...filter, elements: filter.elements.filter(stays) }
}

function changeGroup(
  filter: AdvancedFilterValue,
  groupId: string,
  change: (group: AdvancedFilterGroup) => Partial<AdvancedFilterGroup>
): AdvancedFilterValue {
  // The change names only the members to replace; the others stay. Elements that don't match keep
  // their identity, though the filter around them is new even when no group has the id.
  const elements = filter.elements.map((element) =>
    isFilterGroup(element) && element.id === groupId ? { ...element, ...change(element) } : element
  )
  return { ...filter, elements }
}
