/*
 * Shows the conditions of one field as a small badge, with one button for its text and another to
 * remove it. Only complete conditions are summed up, in one of four forms: incomplete, a number of
 * values, an operator alone, or an operator with its value. The count behind that choice also
 * decides on the colour and on which part of the text may be cut off.
 */
import { X } from 'lucide-react'
import type { ComponentProps } from 'react'
import { translate, translatePlural } from '#packages/i18n/index.ts'
import { cn, TruncateText } from '#packages/ui/index.ts'
import { isConditionComplete, type RegularFilterCondition } from '../model/condition.ts'
import {
  buildFieldPath,
  getFieldHierarchicalLabel,
  PATH_SEPARATOR,
  type FieldNode,
  type FilterField,
  type ValueLabels
} from '../model/filter-field.ts'
import { getOperatorLabel, operatorRequiresValue } from '../model/operators.ts'
import { describeBadgeValue, formatValuesCount } from '../model/value-texts.ts'

const FOCUS = 'rounded-chip outline-none focus-visible:ring-2 focus-visible:ring-(--border-focus)'

interface BadgeContent {
  field: FilterField
  conditions: RegularFilterCondition[]
  valueLabels?: ValueLabels
  timezone?: string
}

interface FilterBadgeProps extends BadgeContent, ComponentProps<'button'> {
  fieldId: string
  fields: FieldNode[]
  onRemove: () => void
  readOnly?: boolean
}

/** A field's conditions in a few words, with a cross that takes the field out of the filter. */
export function FilterBadge(props: FilterBadgeProps) {
  // What is left in button is spread after the title, so a title from the caller replaces the
  // summary. className is taken out because it belongs to the frame around both buttons.
  const { fieldId, field, fields, conditions, onRemove, readOnly = false, valueLabels, timezone, className, ...button } = props
  // Dots stand before the label only if the field is found in the tree and its popover is not
  // disabled. The full path is then in the tooltip.
  const isNested = !field.disableConfigPopover && buildFieldPath(fields, fieldId) !== undefined
  const path = getFieldHierarchicalLabel(fields, fieldId, field.label)
  const { count, operator, value, title } = summarize({ field, conditions, valueLabels, timezone }, path)
  const removeText = translate('pkg-ui:filterBadge.removeFilter', 'Remove {{label}} filter', { label: field.label })
  // The two buttons stand side by side, as HTML does not allow one inside the other. With a count
  // of one the label keeps its width and a long value is cut off; otherwise the label gives way.
  return (
    <span className={cn('flex h-6 max-w-full min-w-0 items-center rounded-chip border bg-primary text-chip shadow-xs', className)}>
      <button
        type="button"
        title={title}
        {...button}
        className={cn(
          'flex h-full min-w-0 items-center gap-1 pl-2 whitespace-nowrap',
          FOCUS,
          readOnly ? 'pr-2' : 'pr-1',
          button.onClick ? 'cursor-pointer' : 'cursor-default',
          count === 0 && 'text-secondary'
        )}
      >
        {field.icon && <field.icon aria-hidden className="size-3 shrink-0 text-secondary" />}
        <TruncateText
          as="span"
          text={isNested ? `...${PATH_SEPARATOR}${field.label}` : field.label}
          showTooltip={false}
          tooltipContent={isNested ? path : undefined}
          className={cn(count === 1 && 'shrink-0')}
        />{' '}
        {operator && <span className="shrink-0 text-secondary">{operator}</span>}{' '}
        {value && <span className={cn('font-medium', count === 1 ? 'truncate' : 'shrink-0')}>{value}</span>}
      </button>
      {!readOnly && (
        <button
          type="button"
          title={removeText}
          aria-label={removeText}
          onClick={onRemove}
          className={cn('mr-0.5 shrink-0 cursor-pointer p-1 text-secondary hover:text-primary', FOCUS)}
        >
          <X aria-hidden className="size-3" />
        </button>
      )}
    </span>
  )
}

function summarize(
  { field, conditions, valueLabels, timezone }: BadgeContent,
  path: string
): { count: number; operator?: string; value?: string; title: string } {
  // Completeness is judged with this field alone, not with the whole tree.
  const valid = conditions.filter((condition) => isConditionComplete(condition, [field]))
  // A list counts by its entries and anything else as one: a list of three and a plain value make
  // 4. An operator that takes no value counts as one even if a list is still stored.
  const countOf = ({ operator, value }: RegularFilterCondition) =>
    operatorRequiresValue(operator, field) && Array.isArray(value) ? value.length : 1
  const count = valid.reduce((sum, condition) => sum + countOf(condition), 0)
  const [first] = valid
  if (!first)
    return { count, title: translate('pkg-ui:filterBadge.incompleteTitle', '{{path}} (incomplete). Click to configure.', { path }) }
  // Several values may come from conditions with different operators, so only their number is
  // given and no operator is named.
  if (count > 1) {
    const english = '{{path}} ({{count}} values). Click to configure.'
    const title = translatePlural('pkg-ui:filterBadge.multipleValuesTitle', count, { one: english, other: english }, { path })
    return { count, value: formatValuesCount(count), title }
  }

  // The count is not above one here, so the first complete condition speaks for the whole field.
  const operator = getOperatorLabel(first.operator, field.type, field)
  if (!operatorRequiresValue(first.operator, field)) {
    return {
      count,
      operator,
      title: translate('pkg-ui:filterBadge.operatorOnlyTitle', '{{path}} {{operator}}. Click to configure.', { path, operator })
    }
  }
  const value = describeBadgeValue(first, field, valueLabels, timezone)
  // Only numbers take a suffix, and the space before it is added here: 5 with the suffix "kg" is
  // shown as "5 kg". The title receives it apart from the value.
  const suffix = field.type === 'number' && field.suffix ? ` ${field.suffix}` : ''
  const words = { path, operator, value, suffix }
  const title = translate('pkg-ui:filterBadge.valueTitle', '{{path}} {{operator}} {{value}}{{suffix}}. Click to configure.', words)
  return { count, operator, value: value + suffix, title }
}
