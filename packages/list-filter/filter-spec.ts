import type { DateRangeValue, RelativeDateValue } from './date-values.ts'
import type { ObjectIdentifier } from './object-identifier.ts'

/** The address of a field: names from the record in hand inwards, or a field of a related record. */
export type FieldReference = { path: string[] } | { relationship_id: string; field: FieldReference }

export type FilterOperator =
  | 'EQ'
  | 'NE'
  | 'GT'
  | 'GTE'
  | 'LT'
  | 'LTE'
  | 'IN'
  | 'NIN'
  /** A text holds the text; a list holds the value, or any of the values. Letter case doesn't count. */
  | 'CONTAINS'
  | 'NCONTAINS'
  | 'STARTS_WITH'
  | 'ENDS_WITH'
  | 'BETWEEN'
  | 'BLANK'
  | 'NBLANK'

/** Time stamps are ISO texts in UTC. */
export type FilterValue = string | number | boolean | (string | number | boolean)[] | RelativeDateValue | DateRangeValue

/** A test of one field. */
export interface ValueFilter {
  filter_type: 'VALUE'
  field: FieldReference
  operator: FilterOperator
  /** Null or absent for BLANK and NBLANK. */
  value?: FilterValue | null
}

/** Joins filters: all of them must hold, or any one. */
export type CompositeFilter =
  | { filter_type: 'COMPOSITE'; all_of: ListFilter[]; any_of?: undefined }
  | { filter_type: 'COMPOSITE'; any_of: ListFilter[]; all_of?: undefined }

export type ListFilter = ValueFilter | CompositeFilter

/** Which records of one type a list holds. */
export interface FilterSpec {
  /** The type of the records listed; the filter's fields start from it. */
  primary_object_identifier: ObjectIdentifier
  filter: ListFilter
}

/** A test of a field of the record itself. */
export function fieldFilter(field: string, operator: FilterOperator, value: FilterValue | null = null): ValueFilter {
  return { filter_type: 'VALUE', field: { path: [field] }, operator, value }
}

export function allOf(...filters: ListFilter[]): CompositeFilter {
  return { filter_type: 'COMPOSITE', all_of: filters }
}

export function anyOf(...filters: ListFilter[]): CompositeFilter {
  return { filter_type: 'COMPOSITE', any_of: filters }
}
