/*
 * Words relative dates, fixed dates and ranges for display, and builds the table of named ranges
 * with the same helpers. A range is first sorted into dynamic, static or neither; a dynamic one
 * gets a short name when its ends form a known shape, and otherwise both ends are worded and
 * joined. Translation keys are put together from unit, offset and boundary, with the English text
 * beside them as the default. The preset labels are computed once, when the module loads.
 */
import { translate, translatePlural, type TextValues } from '#packages/i18n/index.ts'
import type { DateBoundary, DateRangeValue, DateUnit, RelativeDateSpec } from '#packages/list-filter/index.ts'
import { DATE_FORMAT as DATE_VALUE_LABEL_FORMAT, formatDateTime } from '#packages/ui/date-picker/date-time.ts'
import { isCivilDateValue, parseCivilDate } from './civil-dates.ts'
import { createPreset, isDynamicDateRange, isStaticDateRange } from './relative-dates.ts'

const text = (key: string, english: string, values?: TextValues) => translate(`pkg-ui:relativeDateInput.${key}`, english, values)
/**
 * The sign is dropped here, so -3 and 3 both count as 3 and the direction must already be in the
 * key and the words. A single wording is enough for callers that have dealt with offsets of one
 * before.
 */
const counted = (key: string, offset: number, one: string, other = one) =>
  translatePlural(`pkg-ui:relativeDateInput.${key}`, Math.abs(offset), { one, other })

/** The words for the day before, this one and the next, by offset. */
const NEAR_DAYS: Record<number, string> = { [-1]: 'Yesterday', 0: 'Today', 1: 'Tomorrow' }
/** The words before a longer unit, by offset. */
const NEAR_UNITS: Record<number, string> = { [-1]: 'Last', 0: 'This', 1: 'Next' }
const BOUNDARIES: Record<DateBoundary, string> = { START: 'Start', END: 'End' }

/** Such as "Yesterday" or "Next month". Units that lie further off have no name of their own. */
function nearLabel(unit: DateUnit, offset: number): string | undefined {
  // An offset beyond one step misses the table and gives undefined, which callers take as the sign
  // to use a counted wording.
  const word = (unit === 'DAY' ? NEAR_DAYS : NEAR_UNITS)[offset]
  if (!word) return undefined
  if (unit === 'DAY') return text(`day.${word.toLowerCase()}`, word)
  // The key of the current unit has no suffix: WEEK with 0 reads "this.WEEK", with -1
  // "lastFixed.WEEK" for "Last week". The counted "Last 1 week" has a separate key under
  // "rolling".
  return text(`${word.toLowerCase()}${offset === 0 ? '' : 'Fixed'}.${unit}`, `${word} ${unit.toLowerCase()}`)
}

/** Such as "Last 3 weeks". */
function rollingLabel(unit: DateUnit, offset: number): string {
  // Zero would come out as "Next", but no caller passes it: they handle offset 0 first or test the
  // sign.
  const word = offset < 0 ? 'Last' : 'Next'
  const one = `${word} {{count}} ${unit.toLowerCase()}`
  return counted(`rolling.${word.toUpperCase()}.${unit}`, offset, one, `${one}s`)
}

/** Such as "{{count}} weeks ago", with the name that its keys have. */
function distance(unit: DateUnit, offset: number): { key: string; english: string } {
  const [key, words] = offset < 0 ? ['ago', 'ago'] : ['fromNow', 'from now']
  return { key, english: `{{count}} ${unit.toLowerCase()}s ${words}` }
}

export function formatRelativeDateLabel({ unit, offset }: RelativeDateSpec): string {
  const { key, english } = distance(unit, offset)
  // Past the near names only days roll: DAY with -5 gives "Last 5 days", while WEEK with -3 gives
  // "3 weeks ago".
  return nearLabel(unit, offset) ?? (unit === 'DAY' ? rollingLabel(unit, offset) : counted(`${key}.${unit}`, offset, english))
}

/** The label of one end of a range, such as "End of last month". */
export function formatRelativeDateSpecLabel({ unit, offset, boundary }: RelativeDateSpec): string {
  const edge = BOUNDARIES[boundary]
  const { key, english } = distance(unit, offset)
  if (unit === 'DAY') {
    const day = NEAR_DAYS[offset]
    if (day) return text(`spec.day.${edge.toLowerCase()}${day}`, `${edge} of ${day.toLowerCase()}`)
    // Days put the edge in brackets at the end: DAY, -3, START gives the key "spec.day.agoStart"
    // and "3 days ago (start)".
    return counted(`spec.day.${key}${edge}`, offset, `${english} (${edge.toLowerCase()})`)
  }
  const near = NEAR_UNITS[offset]?.toLowerCase()
  if (near) return text(`spec.${near}.${boundary}.${unit}`, `${edge} of ${near} ${unit.toLowerCase()}`)
  return counted(`spec.${key}.${boundary}.${unit}`, offset, `${edge} of ${english}`)
}

export function formatDateRangeLabel(range: DateRangeValue, timezone?: string, isCivil = false): string {
  if (isDynamicDateRange(range)) {
    const ends = { start: formatRelativeDateSpecLabel(range.start), end: formatRelativeDateSpecLabel(range.end) }
    return shortRangeLabel(range.start, range.end) ?? text('rangeFallback', '{{start}} to {{end}}', ends)
  }
  // A range with one relative and one fixed end arrives here, since it passes neither test.
  if (!isStaticDateRange(range)) return text('customDateRange', 'Custom date range')
  const label = (end: string) => formatDateValueLabel(end, timezone, isCivil)
  return text('staticRange', '{{start}} - {{end}}', { start: label(range.start), end: label(range.end) })
}

function shortRangeLabel(start: RelativeDateSpec, end: RelativeDateSpec): string | undefined {
  if (start.unit !== end.unit) return undefined
  // Equal offsets have a short name only within one step. DAY -3 to DAY -3 gives undefined, and
  // the caller then words both ends.
  if (start.offset === end.offset) return nearLabel(start.unit, start.offset)
  // Rolling names need the current unit at one end: MONTH -2 to 0 is "Last 2 months", but MONTH -2
  // to -1 has no short name.
  if (start.offset < 0 && end.offset === 0) return rollingLabel(start.unit, start.offset)
  return start.offset === 0 && end.offset > 0 ? rollingLabel(start.unit, end.offset) : undefined
}

/** Such as "Mar 5, 2025". */
export function formatDateValueLabel(value: string | Date, timezone?: string, isCivil = false): string {
  // A civil date is parsed as local midnight and formatted without the time zone. Passing the zone
  // on, or using new Date on the bare date, could move it to a neighbouring day.
  if (isCivil && typeof value === 'string' && isCivilDateValue(value)) return formatDateTime(parseCivilDate(value), DATE_VALUE_LABEL_FORMAT)
  return formatDateTime(new Date(value), DATE_VALUE_LABEL_FORMAT, timezone)
}

export interface DateRangePreset {
  label: string
  value: DateRangeValue
}

/**
 * The assertion holds because 0, -1 and 1 are the offsets that both tables of near names cover.
 * Another offset here would put undefined in a label.
 */
const wholeUnits = (unit: DateUnit): DateRangePreset[] =>
  [0, -1, 1].map((offset) => ({ label: nearLabel(unit, offset)!, value: createPreset(unit, offset, unit, offset) }))

/** The ranges that the date editor offers by name. */
export const DATE_RANGE_PRESETS: DateRangePreset[] = [
  ...wholeUnits('DAY'),
  ...[7, 14, 30, 90].map((days) => ({
    label: text(`preset.last${days}Days`, `Last ${days} days`),
    value: createPreset('DAY', -days, 'DAY', 0)
  })),
  ...(['WEEK', 'MONTH', 'QUARTER', 'YEAR'] as const).flatMap(wholeUnits)
]
