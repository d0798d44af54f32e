import { isRelativeDateValue, type DateBoundary } from './date-values.ts'

/** Which end of a day decides whether an instant lies before or after it; undefined for operators that don't ask that. */
export function dayBoundaryOf(operator: string): DateBoundary | undefined {
  if (operator === 'LT' || operator === 'GTE') return 'START'
  if (operator === 'GT' || operator === 'LTE') return 'END'
  return undefined
}

/**
 * The value of a date condition with its day's end that the operator compares with, so that "after Monday" leaves Monday out
 * and "on or before Monday" holds all of it. A person who changes the operator keeps the day, not its end.
 */
export function atDayBoundary<Value>(value: Value, operator: string): Value | string {
  const boundary = dayBoundaryOf(operator)
  if (!boundary) return value
  if (isRelativeDateValue(value)) return { ...value, boundary }
  if (typeof value !== 'string' || !TIME_STAMP.test(value)) return value
  const day = new Date(value)
  if (boundary === 'START') day.setHours(0, 0, 0, 0)
  else day.setHours(23, 59, 59, 999)
  return day.toISOString()
}

const TIME_STAMP = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)$/
