/*
 * Decides which operators a field offers, how each is worded, whether it needs a value and whether
 * that value is a list. One table of English labels is the source of the standard names, their
 * lower-case values and their translated labels. Lookups that are given a field ask its custom
 * operators first and fall back on the standard tables. Labels are translated when the module
 * loads, and the functions afterwards only read them.
 */
import { translate } from '#packages/i18n/index.ts'
import type { CustomOperator } from '#packages/list-filter/index.ts'
import type { FilterField, FilterFieldType } from './filter-field.ts'

/**
 * Each key serves three ends: IS_BLANK is the name in code, the end of its translation key and, in
 * lower case, the operator's value "is_blank". Renaming one therefore changes the values that
 * conditions are compared with.
 */
const ENGLISH_LABELS = {
  INCLUDE: 'includes',
  EXCLUDE: 'excludes',
  EQUALS: 'equals',
  DOES_NOT_EQUAL: 'does not equal',
  IS_GREATER_THAN: 'is greater than',
  IS_LESS_THAN: 'is less than',
  IS_GREATER_OR_EQUAL_TO: 'is greater or equal to',
  IS_LESS_OR_EQUAL_TO: 'is less or equal to',
  IS_BEFORE: 'is before',
  IS_AFTER: 'is after',
  IS_ON_OR_BEFORE: 'is on or before',
  IS_ON_OR_AFTER: 'is on or after',
  IS_BLANK: 'is blank',
  IS_NOT_BLANK: 'is not blank',
  AT_LEAST: 'at least',
  AT_MOST: 'at most',
  EXACTLY: 'exactly',
  BETWEEN: 'between',
  LESS_THAN: 'less than',
  MORE_THAN: 'more than',
  ON: 'on',
  BEFORE: 'before',
  AFTER: 'after',
  IN_LAST: 'in the last',
  NOT_IN_LAST: 'not in the last',
  FROM_YEAR: 'from year',
  TO_YEAR: 'to year',
  IS_TRUE: 'yes',
  IS_FALSE: 'no',
  INCLUDE_RANGE: 'include ranges',
  EXCLUDE_RANGE: 'exclude ranges'
}

type OperatorName = keyof typeof ENGLISH_LABELS
/**
 * Ties the tables below to the labels, so a misspelt operator there fails to compile.
 */
type StandardOperator = Lowercase<OperatorName>

const NAMES = Object.keys(ENGLISH_LABELS) as OperatorName[]

/** The operators of fields that bring none of their own. Each is its name in lower case. */
export const FilterOperatorValues = Object.fromEntries(NAMES.map((name) => [name, name.toLowerCase()])) as {
  /**
   * Object.fromEntries loses which value belongs to which name. This mapped type restores it, so
   * that IS_BLANK has the type "is_blank" and not just string.
   */
  [Name in OperatorName]: Lowercase<Name>
}

export const FilterOperatorLabels = Object.fromEntries(
  NAMES.map((name) => [name, translate(`pkg-ui:operatorConstants.label.${name}`, ENGLISH_LABELS[name])])
) as Record<OperatorName, string>

/**
 * Keyed by value, because callers hold the lower-case operator. The key type is plain string so
 * that an operator outside the table can be looked up and give undefined.
 */
const OPERATOR_LABELS = new Map<string, string>(NAMES.map((name) => [FilterOperatorValues[name], FilterOperatorLabels[name]]))

const NO_VALUE_OPERATORS: StandardOperator[] = ['is_blank', 'is_not_blank']
const MULTI_VALUE_OPERATORS: StandardOperator[] = ['include', 'exclude']

/** In the order in which they are offered. The meetings' fields bring their own, from `packages/list-filter/field-operators.ts`. */
const OPERATORS_BY_TYPE: Record<FilterFieldType, StandardOperator[]> = {
  text: [...MULTI_VALUE_OPERATORS, ...NO_VALUE_OPERATORS],
  number: [
    'equals',
    'does_not_equal',
    'is_greater_than',
    'is_less_than',
    'is_greater_or_equal_to',
    'is_less_or_equal_to',
    ...NO_VALUE_OPERATORS
  ],
  date: [...MULTI_VALUE_OPERATORS, 'is_before', 'is_after', 'is_on_or_before', 'is_on_or_after', ...NO_VALUE_OPERATORS],
  boolean: ['equals', ...NO_VALUE_OPERATORS],
  select: [...MULTI_VALUE_OPERATORS, ...NO_VALUE_OPERATORS],
  multiselect: [...MULTI_VALUE_OPERATORS, ...NO_VALUE_OPERATORS],
  custom: []
}

/** Where a type words an operator in its own way. */
const OPERATOR_LABELS_BY_TYPE: Partial<Record<FilterFieldType, Record<string, string>>> = {
  text: {
    include: translate('pkg-ui:constants.operator.contains', 'contains'),
    exclude: translate('pkg-ui:constants.operator.doesNotContain', 'does not contain')
  },
  date: {
    include: translate('pkg-ui:constants.operator.isOn', 'is on'),
    exclude: translate('pkg-ui:constants.operator.isNotOn', 'is not on')
  },
  boolean: { equals: translate('pkg-ui:constants.operator.equals', 'equals') },
  select: { include: translate('pkg-ui:constants.operator.is', 'is'), exclude: translate('pkg-ui:constants.operator.isNot', 'is not') }
}

/** As much of a field as decides its operators. */
export type OperatorSource = Pick<FilterField, 'type' | 'customOperators'>

/** A bare type counts as a field with nothing else. */
export function asField(field: OperatorSource | FilterFieldType): OperatorSource {
  return typeof field === 'string' ? { type: field } : field
}

export function findCustomOperator(operator: string, field: OperatorSource | undefined): CustomOperator | undefined {
  return field?.customOperators?.find(({ value }) => value === operator)
}

export function getOperatorsForField({ type, customOperators }: OperatorSource): string[] {
  // Only a missing list of custom operators leads to the table of the type. An empty list counts
  // as the field's own answer and offers nothing.
  return customOperators?.map(({ value }) => value) ?? OPERATORS_BY_TYPE[type] ?? []
}

export function operatorRequiresValue(operator: string, field?: OperatorSource): boolean {
  const own = findCustomOperator(operator, field)
  // A custom operator needs a value unless it says false outright; leaving requiresValue out means
  // true. Among the others, just the two blank checks do without, so an unknown operator counts as
  // needing one.
  return own ? own.requiresValue !== false : !NO_VALUE_OPERATORS.some((blank) => blank === operator)
}

export function getOperatorLabel(operator: string, fieldType?: FilterFieldType, field?: OperatorSource): string {
  const own = findCustomOperator(operator, field)
  if (own) return own.label
  const general = OPERATOR_LABELS.get(operator)
  // An operator that neither the field nor the table knows is shown as its raw value.
  if (general === undefined) return operator
  // The type's wording wins over the general one: "include" reads "is" for select, but "includes"
  // for multiselect, which has no wording of its own.
  return (fieldType && OPERATOR_LABELS_BY_TYPE[fieldType]?.[operator]) ?? general
}

export function getDefaultOperator(fieldOrType: OperatorSource | FilterFieldType): string {
  const field = asField(fieldOrType)
  // The marked default comes first, then the first operator on offer: "equals" for a number,
  // "include" for text. The last fallback serves a field with an empty list, such as a custom one
  // that brings no operators.
  return field.customOperators?.find(({ isDefault }) => isDefault)?.value ?? getOperatorsForField(field)[0] ?? FilterOperatorValues.INCLUDE
}

/** The empty value of a type. */
export function getDefaultValue(type: FilterFieldType): unknown {
  if (type === 'boolean') return false
  // Each call makes a new array, so two conditions never share one default list.
  return type === 'multiselect' ? [] : ''
}

export function doesStandardOperatorExpectArray(operator: string): boolean {
  // BETWEEN is tested apart because the multi-value table is also spread into the offers of text,
  // date and select fields; adding it there would offer it to them too.
  return operator === FilterOperatorValues.BETWEEN || MULTI_VALUE_OPERATORS.some((multi) => multi === operator)
}

/** Whether the operator's value is a list. What the field says of it comes first. */
export function operatorExpectsArray(operator: string, field?: OperatorSource): boolean {
  // An explicit false from the field stands, even for "include". Only when the custom operator is
  // missing or silent on this does the standard rule apply.
  return findCustomOperator(operator, field)?.expectsArray ?? doesStandardOperatorExpectArray(operator)
}
