import { atDayBoundary } from './day-boundary.ts'
import {
  allOf,
  anyOf,
  fieldFilter,
  type FieldReference,
  type FilterOperator,
  type FilterValue,
  type ListFilter,
  type ValueFilter
} from './filter-spec.ts'

/** What becomes of a condition that the user has set: one test of one field. */
export interface FilterCondition {
  /** The field's reference as JSON. */
  fieldId: string
  operator: string
  value?: unknown
}

/** What becomes of a filter that the user has set: for each field its conditions, joined by the group's operator. */
export interface FilterGroups {
  elements: readonly { operator: 'AND' | 'OR'; conditions: readonly FilterCondition[] }[]
}

/** The user's filter and search text as backend filters, all of which must hold. */
export function buildConversationControlFilters(filterValue: FilterGroups, keywordSearch: string): ListFilter[] {
  const keyword = keywordSearch.trim()
  const filters: ListFilter[] = []
  if (keyword) filters.push(anyOf(fieldFilter('title', 'CONTAINS', keyword), fieldFilter('description', 'CONTAINS', keyword)))
  for (const group of filterValue.elements) {
    const tests = group.conditions.map(conditionToValueFilter).filter((test) => test !== undefined)
    const [only] = tests
    if (tests.length > 1) filters.push(group.operator === 'AND' ? allOf(...tests) : anyOf(...tests))
    else if (only) filters.push(only)
  }
  return filters
}

/** The backend's form of one condition, or undefined while it lacks a value. */
export function conditionToValueFilter({ fieldId, operator, value }: FilterCondition): ValueFilter | undefined {
  const takesValue = operator !== 'BLANK' && operator !== 'NBLANK'
  if (takesValue && !hasUsableValue(value)) return undefined
  return {
    filter_type: 'VALUE',
    field: JSON.parse(fieldId) as FieldReference,
    operator: operator as FilterOperator,
    value: takesValue ? toFilterValue(value, operator) : null
  }
}

/** Whether there is something to compare with: 0 and false are, blanks are not. */
export function hasUsableValue(value: unknown): boolean {
  if (typeof value === 'string') return value.trim() !== ''
  if (Array.isArray(value)) return value.some((entry) => typeof entry !== 'string' || entry.trim() !== '')
  return value !== null && value !== undefined
}

function toFilterValue(value: unknown, operator: string): FilterValue {
  return atDayBoundary(value instanceof Date ? value.toISOString() : value, operator) as FilterValue
}
