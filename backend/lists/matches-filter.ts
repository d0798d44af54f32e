import {
  isRelativeDateValue,
  type DateRangeValue,
  type FieldReference,
  type FilterValue,
  type ListFilter,
  type ValueFilter
} from '#packages/list-filter/index.ts'
import { resolveRelativeDate } from './relative-dates.ts'

/** What stands in a field: nothing, one value, or several, in a list or in as many related records. */
export interface FieldContent {
  values: unknown[]
  isList: boolean
}

/** Reads a field of the record being tested. */
type ReadField = (field: FieldReference) => FieldContent

/** Whether a record belongs in a list with this filter. */
export function matchesFilter(filter: ListFilter, read: ReadField, now: Date): boolean {
  if (filter.filter_type === 'VALUE') return matchesValue(filter, read(filter.field), now)
  if (filter.all_of) return filter.all_of.every((member) => matchesFilter(member, read, now))
  return filter.any_of.some((member) => matchesFilter(member, read, now))
}

function matchesValue({ operator, value }: ValueFilter, content: FieldContent, now: Date): boolean {
  const values = content.values.filter((one) => !isBlank(one))
  const operand = value ?? ''
  switch (operator) {
    case 'BLANK':
      return values.length === 0
    case 'NBLANK':
      return values.length > 0
    case 'EQ':
      return values.some((one) => isEqual(one, operand))
    case 'NE':
      return !values.some((one) => isEqual(one, operand))
    case 'IN':
      return values.some((one) => toList(operand).some((wanted) => isEqual(one, wanted)))
    case 'NIN':
      return !values.some((one) => toList(operand).some((wanted) => isEqual(one, wanted)))
    case 'CONTAINS':
      return values.some((one) => toList(operand).some((wanted) => contains(one, wanted, content.isList)))
    case 'NCONTAINS':
      return !values.some((one) => toList(operand).some((wanted) => contains(one, wanted, content.isList)))
    case 'STARTS_WITH':
      return values.some((one) => lower(one).startsWith(lower(operand)))
    case 'ENDS_WITH':
      return values.some((one) => lower(one).endsWith(lower(operand)))
    case 'BETWEEN':
      return values.some((one) => isWithin(one, operand as DateRangeValue, now))
    case 'GT':
    case 'GTE':
    case 'LT':
    case 'LTE':
      return values.some((one) => hasOrder(compareValues(one, resolveOperand(operand, now)), operator))
  }
}

function hasOrder(order: number, operator: 'GT' | 'GTE' | 'LT' | 'LTE'): boolean {
  if (order === 0) return operator === 'GTE' || operator === 'LTE'
  return order > 0 === operator.startsWith('GT')
}

/** Orders times by their instant, numbers by size and texts by the alphabet. */
export function compareValues(one: unknown, other: unknown): number {
  const times = [toTime(one), toTime(other)] as const
  if (times[0] !== undefined && times[1] !== undefined) return times[0] - times[1]
  if (typeof one === 'number' && typeof other === 'number') return one - other
  return String(one).localeCompare(String(other), 'en', { sensitivity: 'base', numeric: true })
}

/** A time equals the day that begins with the given one, since people choose days. */
function isEqual(value: unknown, operand: FilterValue): boolean {
  const time = toTime(value)
  const dayStart = toTime(operand)
  if (time === undefined || dayStart === undefined) return value === operand
  const dayEnd = new Date(dayStart)
  dayEnd.setDate(dayEnd.getDate() + 1)
  return time >= dayStart && time < dayEnd.getTime()
}

/** In a list a value is there or not; in a text a part is enough. */
function contains(value: unknown, wanted: FilterValue, isInList: boolean): boolean {
  return isInList ? lower(value) === lower(wanted) : lower(value).includes(lower(wanted))
}

function isWithin(value: unknown, { start, end }: DateRangeValue, now: Date): boolean {
  const time = toTime(value)
  const from = typeof start === 'string' ? toTime(start) : resolveRelativeDate(start, now)
  const until = typeof end === 'string' ? toLastMoment(end) : resolveRelativeDate(end, now)
  return time !== undefined && from !== undefined && until !== undefined && time >= from && time <= until
}

function resolveOperand(operand: FilterValue, now: Date): unknown {
  return isRelativeDateValue(operand) ? new Date(resolveRelativeDate(operand, now)).toISOString() : operand
}

function toList(operand: FilterValue): FilterValue[] {
  return Array.isArray(operand) ? operand : [operand]
}

function isBlank(value: unknown): boolean {
  return value === null || value === undefined || (typeof value === 'string' && value.trim() === '')
}

function lower(value: unknown): string {
  return String(value).toLowerCase()
}

const CIVIL_DATE = /^\d{4}-\d\d-\d\d$/

/** The instant of a time stamp, or of the beginning of a day in this machine's time zone. */
function toTime(value: unknown): number | undefined {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d(T|$)/.test(value)) return undefined
  const time = Date.parse(CIVIL_DATE.test(value) ? `${value}T00:00` : value)
  return Number.isNaN(time) ? undefined : time
}

function toLastMoment(text: string): number | undefined {
  return CIVIL_DATE.test(text) ? Date.parse(`${text}T23:59:59.999`) : toTime(text)
}
