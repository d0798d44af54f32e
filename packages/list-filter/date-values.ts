export type DateUnit = 'DAY' | 'WEEK' | 'MONTH' | 'QUARTER' | 'YEAR'

export type DateBoundary = 'START' | 'END'

/** The start or the end of the unit that lies `offset` units from the current one. */
export interface RelativeDateSpec {
  unit: DateUnit
  offset: number
  boundary: DateBoundary
}

/** A relative date as the value of a filter. The backend turns it into an instant. */
export interface RelativeDateValue extends RelativeDateSpec {
  filter_value_type: 'relative_date'
}

/** A span of time as the value of a filter: between two time stamps or civil dates, or between two relative dates. */
export interface DateRangeValue {
  filter_value_type: 'date_range'
  start: string | RelativeDateSpec
  end: string | RelativeDateSpec
}

export function isRelativeDateValue(value: unknown): value is RelativeDateValue {
  return isRecord(value) && value.filter_value_type === 'relative_date' && 'boundary' in value
}

export function isDateRangeValue(value: unknown): value is DateRangeValue {
  return isRecord(value) && value.filter_value_type === 'date_range' && 'start' in value && 'end' in value
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
