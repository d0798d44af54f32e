/*
 * Takes a number from the keyboard and passes it on once it fits the field's limits. What is typed
 * and what is reported are kept apart: the box shows the raw entry during editing, and leaving it
 * returns to the last value from the parent.
 */
import { useState, type KeyboardEvent } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn, Input } from '#packages/ui/index.ts'
import { isEmpty } from '../model/condition.ts'
import type { FieldEditorProps, FilterField } from '../model/filter-field.ts'

const EDITING_KEYS = ['Backspace', 'Delete', 'Tab', 'Escape', 'Enter', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown']
/**
 * Room for rounding in division: 0.3 / 0.1 gives 2.9999999999999996, which must still count as 3
 * steps.
 */
const STEP_TOLERANCE = 1e-9

/** A number, which is reported only within the field's bounds and on its steps. */
export function NumberValueInput({ field, value, onChange, disabled, className }: FieldEditorProps & { field: FilterField }) {
  const { min, max, step, suffix } = field
  /** Stays while the box has the focus: "1.0" is on its way to "1.05", and must not become "1". */
  const [typed, setTyped] = useState<string>()
  const text = isEmpty(value) ? '' : String(value)
  const placeholder = translate('pkg-ui:valueInput.number.placeholder', 'Enter number...')

  const change = (entered: string) => {
    // Kept even if the number is refused, so the user can type through values that do not fit yet,
    // such as the 1 of 15 with a minimum of 10.
    setTyped(entered)
    if (entered === '') onChange('')
    else if (isAllowed(Number(entered), field)) onChange(Number(entered))
  }
  const filterKey = (event: KeyboardEvent) => {
    const { key, ctrlKey, metaKey } = event
    // Without a minimum no key is filtered. Shortcuts and editing keys pass too, or copying and
    // moving the cursor would be blocked.
    if (min === undefined || ctrlKey || metaKey || EDITING_KEYS.includes(key)) return
    // A minus is let through only if the minimum is below zero. Other keys need a digit or a
    // point, which stops the "e" that number inputs accept.
    if (key === '-' ? min >= 0 : !/[\d.]/.test(key)) event.preventDefault()
  }

  return (
    <Input
      type="number"
      min={min}
      max={max}
      step={step ?? 'any'}
      suffix={suffix && <span className="text-table-cell text-secondary">{suffix}</span>}
      value={typed ?? text}
      placeholder={placeholder}
      title={text || placeholder}
      disabled={disabled}
      className={cn(className, suffix && 'pr-10')}
      onChange={({ target }) => change(target.value)}
      onKeyDown={filterKey}
      onBlur={() => setTyped(undefined)}
    />
  )
}

function isAllowed(number: number, { min, max = Infinity, step = 0 }: FilterField): boolean {
  if (!Number.isFinite(number) || number < (min ?? -Infinity) || number > max) return false
  // Steps count from the minimum, or from 0 without one. With min 1 and step 2, 5 gives 2 and
  // passes, while 4 gives 1.5 and fails. No step gives 0, which passes.
  const steps = step > 0 ? (number - (min ?? 0)) / step : 0
  return Math.abs(steps - Math.round(steps)) < STEP_TOLERANCE
}
