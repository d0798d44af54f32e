import { translate, translatePlural } from '#packages/i18n/index.ts'
import { isDateRangeValue, isRelativeDateValue } from '#packages/list-filter/index.ts'
import { UUID_REGEX } from '#packages/openapi-client/analytics/uuid-regex.ts'
import { isDateLikeString } from './civil-dates.ts'
import { isRecordValue, type RegularFilterCondition } from './condition.ts'
import { formatDateRangeLabel, formatDateValueLabel, formatRelativeDateLabel } from './date-labels.ts'
import type { FilterField, ValueLabels } from './filter-field.ts'
import { operatorRequiresValue } from './operators.ts'

const VALUES_COUNT = { one: '{{count}} values', other: '{{count}} values' }
const WHOLE_UUID = new RegExp(`^${UUID_REGEX.source}$`, 'i')

export function isUUIDFormat(text: string): boolean {
  return WHOLE_UUID.test(text)
}

/** The text under which a value's label is kept. */
export function labelKey(value: unknown): string {
  return typeof value === 'string' ? value : (JSON.stringify(value) ?? '')
}

/** Users type values too, and "constructor" is one. */
function labelIn(labels: ValueLabels | undefined, value: unknown): string | undefined {
  const key = labelKey(value)
  return labels && Object.hasOwn(labels, key) ? labels[key] : undefined
}

function optionLabelOf(value: unknown, { options }: FilterField): string | undefined {
  return options?.find((option) => option.value === labelKey(value))?.label
}

function ownLabelOf(value: unknown, field: FilterField): string | undefined {
  return field.type === 'custom' && typeof value === 'string' && value ? field.getValueLabel?.(value) : undefined
}

/** A condition's value in words, by the type of its field. */
export function formatConditionDisplayValue({ value, valueLabels }: RegularFilterCondition, field: FilterField, timezone?: string): string {
  const { type, civilDates } = field
  if (type === 'boolean') return String(value === true)
  if (type === 'date' || type === 'custom') {
    if (isDateRangeValue(value)) return formatDateRangeLabel(value, timezone, civilDates)
    if (isRelativeDateValue(value)) return formatRelativeDateLabel(value)
    const isDate = value instanceof Date || isDateLikeString(value) || (type === 'date' && typeof value === 'string' && value !== '')
    if (isDate) return formatDateValueLabel(value as string | Date, timezone, civilDates)
  }
  if (type !== 'select' && type !== 'multiselect' && type !== 'custom') return String(value)

  const isList = type !== 'select' && Array.isArray(value)
  if (isList && value.length > 1) return translatePlural('pkg-ui:utils.valuesCount', value.length, VALUES_COUNT)
  const one: unknown = isList ? (value[0] ?? '') : value
  return (type === 'custom' ? undefined : optionLabelOf(one, field)) ?? (value ? labelIn(valueLabels, one) : undefined) ?? String(one)
}

/** The labels that are known for a value or the entries of a list. The condition's own come before those that were loaded. */
export function getMergedValueLabels(value: unknown, shared: ValueLabels | undefined, own: ValueLabels | undefined): ValueLabels {
  return collectLabels(value, (entry) => labelIn(own, entry) ?? labelIn(shared, entry))
}

function collectLabels(value: unknown, labelOf: (entry: unknown) => string | undefined): ValueLabels {
  const entries = [value].flat().filter((entry) => entry !== undefined && entry !== null)
  return Object.fromEntries(entries.map((entry) => [labelKey(entry), labelOf(entry)]).filter(([, label]) => label)) as ValueLabels
}

export function formatValuesCount(count: number): string {
  return translatePlural('pkg-ui:filterBadge.valuesCount', count, VALUES_COUNT)
}

/** A value by its label. A list of which an entry has none is only counted. */
export function getDisplayValue(value: unknown, labels: ValueLabels, field: FilterField): string {
  const labelOf = (entry: unknown) => labelIn(labels, entry) ?? optionLabelOf(entry, field)
  if (!Array.isArray(value)) return labelOf(value) ?? String(value)
  const found = value.map(labelOf)
  return found.every(Boolean) ? found.join(', ') : formatValuesCount(value.length)
}

/** What a badge says of its one value. */
export function describeBadgeValue(condition: RegularFilterCondition, field: FilterField, shared?: ValueLabels, timezone?: string): string {
  const { value } = condition
  const merged = getMergedValueLabels(value, shared, condition.valueLabels)
  const labels = { ...collectLabels(value, (entry) => ownLabelOf(entry, field)), ...merged }
  const formatted = formatConditionDisplayValue(condition, field, timezone)
  if (value instanceof Date) return formatted
  if (field.type === 'custom' && isRecordValue(value)) return labelIn(labels, value) ?? formatted
  if (field.type === 'custom' && !Array.isArray(value) && Object.keys(labels).length === 0) {
    // What an editor of its own stores is seldom meant to be read.
    return formatted === String(value) ? translate('pkg-ui:filterBadge.oneValue', '1 value') : formatted
  }
  const text = getDisplayValue(value, labels, field)
  return text === String(value) ? formatted : text
}

/** One chosen value of a complete condition. */
export interface SelectedValue {
  id: string
  conditionId: string
  value: unknown
  /** Empty for an operator that takes no value. */
  displayValue: string
  /** The value is one entry of a list. */
  isMultiValue: boolean
}

/** The values of a complete condition, one by one. Here the labels that were loaded come before the condition's own. */
export function listSelectedValues(
  condition: RegularFilterCondition,
  field: FilterField,
  shared?: ValueLabels,
  timezone?: string
): SelectedValue[] {
  const { id, value, valueLabels } = condition
  const labelOf = (entry: unknown) =>
    labelIn(shared, entry) ??
    labelIn(valueLabels, entry) ??
    ownLabelOf(entry, field) ??
    (field.type === 'select' || field.type === 'multiselect' ? optionLabelOf(entry, field) : undefined) ??
    (isUUIDFormat(labelKey(entry)) ? translate('shared:progress.loading', 'Loading...') : labelKey(entry))

  if (Array.isArray(value) && value.length > 0) {
    return value.map((entry) => ({ id: `${id}-${entry}`, conditionId: id, value: entry, displayValue: labelOf(entry), isMultiValue: true }))
  }
  const row = { id, conditionId: id, value, isMultiValue: false }
  if (!operatorRequiresValue(condition.operator, field)) return [{ ...row, displayValue: '' }]
  const label = labelOf(value)
  return [{ ...row, displayValue: label === labelKey(value) ? formatConditionDisplayValue(condition, field, timezone) : label }]
}
