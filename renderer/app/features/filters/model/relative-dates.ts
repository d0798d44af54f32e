/*
 * Builds, recognizes and compares the date values of a filter. A range has two ends, which are
 * either both strings or both relative specs, and the guards tell these two kinds apart for the
 * comparison. A whole relative date carries a type tag, while a spec at the end of a range carries
 * none.
 */
import type { DateBoundary, DateRangeValue, DateUnit, RelativeDateSpec, RelativeDateValue } from '#packages/list-filter/index.ts'
import { isRecordValue } from './condition.ts'

export function createRelativeDateSpec(unit: DateUnit, offset: number, boundary: DateBoundary): RelativeDateSpec {
  return { unit, offset, boundary }
}

export function createRelativeDate(unit: DateUnit, offset: number, boundary: DateBoundary): RelativeDateValue {
  return { filter_value_type: 'relative_date', unit, offset, boundary }
}

export function createDateRange(start: string, end: string): DateRangeValue {
  return { filter_value_type: 'date_range', start, end }
}

export function createDateRangeWithSpec(start: RelativeDateSpec, end: RelativeDateSpec): DateRangeValue {
  return { filter_value_type: 'date_range', start, end }
}

/** From the start of one unit to the end of another. */
export function createPreset(startUnit: DateUnit, startOffset: number, endUnit: DateUnit, endOffset: number): DateRangeValue {
  return createDateRangeWithSpec(createRelativeDateSpec(startUnit, startOffset, 'START'), createRelativeDateSpec(endUnit, endOffset, 'END'))
}

/**
 * The missing tag is what tells a bare spec from a whole relative date, which has the same three
 * keys. Only the presence of the keys is checked, not what they hold.
 */
export function isRelativeDateSpec(value: unknown): value is RelativeDateSpec {
  return isRecordValue(value) && 'unit' in value && 'offset' in value && 'boundary' in value && !('filter_value_type' in value)
}

export function isStaticDateRange(range: DateRangeValue): range is DateRangeValue & { start: string; end: string } {
  return typeof range.start === 'string' && typeof range.end === 'string'
}

export function isDynamicDateRange(range: DateRangeValue): range is DateRangeValue & { start: RelativeDateSpec; end: RelativeDateSpec } {
  return isRelativeDateSpec(range.start) && isRelativeDateSpec(range.end)
}

export function areRelativeDatesEqual(one: RelativeDateSpec, other: RelativeDateSpec): boolean {
  return one.unit === other.unit && one.offset === other.offset && one.boundary === other.boundary
}

/**
 * Ranges of different kinds are unequal, and so is a range with a string at one end and a spec at
 * the other, even to itself. Static ends are compared as text.
 */
export function areDateRangesEqual(one: DateRangeValue, other: DateRangeValue): boolean {
  if (isDynamicDateRange(one) && isDynamicDateRange(other)) {
    return areRelativeDatesEqual(one.start, other.start) && areRelativeDatesEqual(one.end, other.end)
  }
  return isStaticDateRange(one) && isStaticDateRange(other) && one.start === other.start && one.end === other.end
}
