import type { FilterOperator } from './filter-spec.ts'

/** An operator that a filter field offers in place of the standard ones of its type. */
export interface CustomOperator {
  /** As it stands in a condition. */
  value: string
  label: string
  /** Only an explicit false means that the operator takes no value. */
  requiresValue?: boolean
  /** The value is a list. */
  expectsArray?: boolean
  /** The operator of a new condition; where none is marked it is the first. */
  isDefault?: boolean
  /** Offered as a quick choice. */
  suggested?: boolean
}

const BLANK_OPERATORS: readonly CustomOperator[] = [
  { ...operator('BLANK', 'is blank'), requiresValue: false, suggested: true },
  { ...operator('NBLANK', 'is not blank'), requiresValue: false, suggested: true }
]

export const TEXT_OPERATORS: readonly CustomOperator[] = [
  operator('EQ', 'equals'),
  operator('NE', 'does not equal'),
  operator('CONTAINS', 'includes'),
  operator('NCONTAINS', 'excludes'),
  operator('STARTS_WITH', 'starts with'),
  operator('ENDS_WITH', 'ends with'),
  listOperator('IN', 'is any of'),
  listOperator('NIN', 'is none of'),
  ...BLANK_OPERATORS
]

export const NUMBER_OPERATORS: readonly CustomOperator[] = [
  operator('EQ', 'equals'),
  operator('NE', 'does not equal'),
  operator('GT', 'is greater than'),
  operator('LT', 'is less than'),
  operator('GTE', 'is greater or equal to'),
  operator('LTE', 'is less or equal to'),
  ...BLANK_OPERATORS
]

export const DATE_OPERATORS: readonly CustomOperator[] = [
  // A range is a record, but like a list it starts out empty.
  listOperator('BETWEEN', 'is within'),
  operator('EQ', 'equals'),
  operator('NE', 'does not equal'),
  operator('LT', 'is before'),
  operator('GT', 'is after'),
  operator('LTE', 'is on or before'),
  operator('GTE', 'is on or after'),
  ...BLANK_OPERATORS
]

/** For references to records, and for choices of which a field holds one. */
export const REFERENCE_OPERATORS: readonly CustomOperator[] = [
  listOperator('IN', 'includes any'),
  listOperator('NIN', 'excludes all'),
  ...BLANK_OPERATORS
]

/** For fields that hold a list. */
export const LIST_OPERATORS: readonly CustomOperator[] = [
  listOperator('CONTAINS', 'includes any'),
  listOperator('NCONTAINS', 'excludes all'),
  ...BLANK_OPERATORS
]

/** A check box is compared with a list of true and false. */
export const BOOLEAN_OPERATORS: readonly CustomOperator[] = [...REFERENCE_OPERATORS]

function operator(value: FilterOperator, label: string): CustomOperator {
  return { value, label }
}

function listOperator(value: FilterOperator, label: string): CustomOperator {
  return { value, label, expectsArray: true }
}
