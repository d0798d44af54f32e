/*
 * Picks an editor by the field's type and passes it the props it got, so the editors share one
 * contract: they read the stored value, turn it into what their control shows, and report edits
 * through onChange. The stored value may still have the shape another operator left behind, so the
 * editors check its shape before they show it. Custom fields bring their own control through
 * renderField, and a type without an entry in the table falls back to a plain input.
 */
import dayjs from 'dayjs'
import { translate } from '#packages/i18n/index.ts'
import { cn, Combobox, DatePicker, DateRangePicker, Input, MultiInput } from '#packages/ui/index.ts'
import { isEmpty } from '../model/condition.ts'
import type { FieldEditorProps, FilterField, ValueLabels } from '../model/filter-field.ts'
import { findCustomOperator, operatorRequiresValue } from '../model/operators.ts'
import { ChoiceValueInput } from './choice-value-input.tsx'
import { NumberValueInput } from './number-value-input.tsx'
import { TextValueInput } from './text-value-input.tsx'

export interface ValueInputProps extends Pick<
  FieldEditorProps,
  'value' | 'onChange' | 'onValueLabelsLoaded' | 'disabled' | 'className' | 'expanded'
> {
  field: FilterField
  operator: string
  popoverAlign?: 'start' | 'end'
}

/** The editor that fits a condition's field and operator. */
export function ValueInput(props: ValueInputProps) {
  const { field, operator, expanded } = props
  // An operator that needs no value leaves out the wrapper too, so no empty box takes up room in
  // the row.
  if (!operatorRequiresValue(operator, field)) return null
  const Editor = EDITORS[field.type] ?? PlainInput
  // The value is clipped to the height of one row. Just a custom field that is expanded may grow
  // beyond it, since its own control then decides how much to show.
  return (
    <div data-condition-value="" className={cn('w-full min-w-0', !(expanded && field.type === 'custom') && 'max-h-8 overflow-hidden')}>
      <Editor {...props} />
    </div>
  )
}

/**
 * The functions named here are fixed, so a new render with the same type keeps the editor mounted,
 * along with its focus and inner state.
 */
const EDITORS = {
  text: TextInput,
  number: NumberValueInput,
  select: ChoiceValueInput,
  multiselect: ChoiceValueInput,
  boolean: BooleanInput,
  date: DateInput,
  custom: CustomInput
}

const textOf = (value: unknown) => (isEmpty(value) ? '' : String(value))

function TextInput({ field, operator, value, onChange, disabled, className }: ValueInputProps) {
  // The operator, not the stored value, decides between one text and a list. If it expects an
  // array while the value is still a single text, the list input starts empty instead of failing
  // on a string.
  if (!findCustomOperator(operator, field)?.expectsArray) {
    return <TextValueInput value={textOf(value)} onChange={onChange} {...{ disabled, className }} />
  }
  return (
    <MultiInput
      {...{ disabled, className }}
      value={Array.isArray(value) ? value : []}
      onValueChange={onChange}
      placeholder={translate('pkg-ui:valueInput.text.placeholder', 'Enter values...')}
      popoverPlaceholder={translate('pkg-ui:valueInput.text.popoverPlaceholder', 'Type a value and press Enter')}
    />
  )
}

/**
 * The list works with strings, so the two booleans are spelled out here and turned back when one
 * is chosen.
 */
const TRUE_OR_FALSE = [
  { value: 'true', label: translate('pkg-ui:valueInput.boolean.true', 'True') },
  { value: 'false', label: translate('pkg-ui:valueInput.boolean.false', 'False') }
]

/**
 * The type check keeps false as a real choice: false becomes ['false'], while a value that is no
 * boolean becomes an empty selection.
 */
function BooleanInput({ value, onChange, disabled, className, popoverAlign }: ValueInputProps) {
  return (
    <Combobox
      {...{ disabled, className, popoverAlign }}
      mode="single"
      options={TRUE_OR_FALSE}
      value={typeof value === 'boolean' ? [String(value)] : []}
      onValueChange={([chosen]) => {
        // The label travels with the value, keyed by its text: choosing False calls
        // onChange(false, { false: 'False' }).
        const option = TRUE_OR_FALSE.find((one) => one.value === chosen)
        onChange(chosen === 'true', option && { [option.value]: option.label })
      }}
      placeholder={translate('pkg-ui:valueInput.selectValue', 'Select value...')}
    />
  )
}

function DateInput({ operator, value, onChange, disabled, className, popoverAlign }: ValueInputProps) {
  if (operator === 'BETWEEN') {
    return (
      <DateRangePicker
        {...{ disabled, className }}
        value={Array.isArray(value) ? [value[0], value[1]] : []}
        onChange={([first, last]) => {
          // A range is written as whole local days: 10 to 20 March becomes 00:00 on the 10th and
          // 23:59:59.999 on the 20th, both as UTC text. With one end still missing nothing is
          // reported, so the condition keeps its old value until the second day is picked.
          if (first && last) onChange([dayjs(first).startOf('day').toISOString(), dayjs(last).endOf('day').toISOString()])
          else if (!first && !last) onChange(['', ''])
        }}
      />
    )
  }
  // A pair left over from BETWEEN shows as no date here, and clearing the day writes an empty
  // string.
  return (
    <DatePicker
      {...{ disabled, className }}
      size="sm"
      align={popoverAlign}
      clearable
      date={isEmpty(value) || Array.isArray(value) ? undefined : new Date(value as string)}
      setDate={(day) => onChange(day?.toISOString() ?? '')}
    />
  )
}

function CustomInput({ field, operator, value, onChange, onValueLabelsLoaded, disabled, className, expanded }: ValueInputProps) {
  // A custom field without renderField shows nothing inside the wrapper.
  const { renderField, civilDates, open, onOpenChange } = field
  return renderField?.({
    value,
    onChange,
    // An empty set of labels is held back, so the listener runs just when there is something to
    // store.
    onValueLabelsLoaded: (labels: ValueLabels) => Object.keys(labels).length > 0 && onValueLabelsLoaded?.(labels),
    operator,
    expectsArray: findCustomOperator(operator, field)?.expectsArray,
    civilDates,
    disabled,
    className,
    open,
    onOpenChange,
    expanded
  })
}

/** For a type that is not known here. */
function PlainInput({ value, onChange, disabled, className }: ValueInputProps) {
  // The placeholder doubles as the tooltip while the input is empty; otherwise the tooltip holds
  // the full text, which may be cut off in the row.
  const placeholder = translate('pkg-ui:valueInput.default.placeholder', 'Enter value...')
  const text = textOf(value)
  return (
    <Input
      {...{ disabled, className, placeholder }}
      value={text}
      title={text || placeholder}
      onChange={({ target }) => onChange(target.value)}
    />
  )
}
