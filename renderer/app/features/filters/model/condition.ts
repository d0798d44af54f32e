import { isRelativeDateValue } from '#packages/list-filter/index.ts'
import { findFieldInHierarchy, type FieldNode, type FilterField, type FilterFieldType, type ValueLabels } from './filter-field.ts'
import {
  asField,
  doesStandardOperatorExpectArray,
  FilterOperatorValues,
  findCustomOperator,
  getDefaultOperator,
  getDefaultValue,
  operatorExpectsArray,
  operatorRequiresValue,
  type OperatorSource
} from './operators.ts'

/** One test of one field. */
export interface RegularFilterCondition {
  type: 'condition'
  id: string
  /** Empty while no field is chosen. */
  fieldId: string
  fieldType: FilterFieldType
  operator: string
  /** A text, a number, a boolean, a date, a list, or a record such as a relative date. */
  value?: unknown
  /** What the editor knew of the value, so that a badge need not load it again. */
  valueLabels?: ValueLabels
}

export type ConditionChanges = Partial<RegularFilterCondition>

/** What joins conditions. */
export type Connector = 'AND' | 'OR'

/** The conditions that one connector joins. */
export interface ConditionGroup {
  type: 'group'
  id: string
  operator: Connector
  conditions: RegularFilterCondition[]
}

export function isFilterGroup(element: ConditionGroup | RegularFilterCondition): element is ConditionGroup {
  return element.type === 'group'
}

export function isFilterCondition(element: ConditionGroup | RegularFilterCondition): element is RegularFilterCondition {
  return element.type === 'condition'
}

/** Such as "stage__include", or "stage__include__2" where that is taken. */
export function generateStableId(fieldId: string, operator: string, idsInUse: readonly string[] = []): string {
  const base = `${fieldId}__${operator}`
  let id = base
  for (let number = 2; idsInUse.includes(id); number++) id = `${base}__${number}`
  return id
}

export function generateId(): string {
  return `filter-${globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2, 11)}-${performance.now()}`}`
}

export function createEmptyCondition(
  fieldOrType: OperatorSource | FilterFieldType,
  fieldId = '',
  operator = getDefaultOperator(fieldOrType)
): RegularFilterCondition {
  const field = asField(fieldOrType)
  const id = fieldId && operator ? generateStableId(fieldId, operator) : generateId()
  return { type: 'condition', id, fieldId, fieldType: field.type, operator, value: emptyValueOf(field, operator) }
}

function emptyValueOf(field: OperatorSource, operator: string): unknown {
  if (field.type !== 'text' && field.type !== 'custom') return getDefaultValue(field.type)
  const followsStandard = field.type === 'custom' && !field.customOperators
  const isList = followsStandard ? doesStandardOperatorExpectArray(operator) : findCustomOperator(operator, field)?.expectsArray
  return isList ? [] : ''
}

/** The value that a condition keeps under another operator. */
export function clearValueOnOperatorChange(operator: string, value: unknown, field?: OperatorSource): unknown {
  const takesList = operatorExpectsArray(operator, field)
  const isCompound = Array.isArray(value) || isRecordValue(value)
  // A relative date is a record, but one day and no range: the backend would refuse it.
  if (takesList && (!isCompound || isRelativeDateValue(value))) return []
  if (!takesList && isCompound) return ''
  if (!operatorRequiresValue(operator, field)) return field ? getDefaultValue(field.type) : ''
  return value
}

/** An object that is neither a list nor a date. */
export function isRecordValue(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date)
}

export function isEmpty(value: unknown): boolean {
  return value === undefined || value === null || value === ''
}

/** Whether a condition can be applied. One whose field is not listed is judged by its value alone. */
export function isConditionComplete({ fieldId, operator, value }: RegularFilterCondition, fields: FilterField[]): boolean {
  if (!fieldId || !operator) return false
  const field = fields.find(({ id }) => id === fieldId)
  return !operatorRequiresValue(operator, field) || isFilledIn(operator, value)
}

/** Whether a condition can be applied. One whose field is not in the tree cannot. */
export function isConditionCompleteHierarchical(condition: RegularFilterCondition, fields: FieldNode[]): boolean {
  const field = condition.fieldId ? findFieldInHierarchy(fields, condition.fieldId) : undefined
  return field !== undefined && isConditionComplete({ ...condition, fieldId: field.id }, [field])
}

function isFilledIn(operator: string, value: unknown): boolean {
  if (!Array.isArray(value)) return !isEmpty(value)
  return operator === FilterOperatorValues.BETWEEN ? value.length === 2 && !value.some(isEmpty) : value.length > 0
}

/** The group with its complete conditions alone, in a list that is empty where none is. */
export function completePartOf<Group extends ConditionGroup>(group: Group, fields: FieldNode[]): Group[] {
  const conditions = group.conditions.filter((condition) => isConditionCompleteHierarchical(condition, fields))
  return conditions.length > 0 ? [{ ...group, conditions }] : []
}
