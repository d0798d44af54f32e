/*
 * Edits a check box condition with a fixed pair of options, so nothing is loaded. Stored values
 * may be booleans or their texts; both are read, while edits are written as real booleans with
 * their labels.
 */
import { translate } from '#packages/i18n/index.ts'
import { Combobox, type ComboboxValue } from '#packages/ui/index.ts'
import type { ValueLabels } from '../../model/filter-field.ts'
import { SELECT_VALUES, selectedValues, type PickerProps } from './async-combobox.tsx'

const BOOLEAN_VALUE_LABEL_MAP: ValueLabels = {
  true: translate('pkg-ui:valueInput.boolean.true', 'True'),
  false: translate('pkg-ui:valueInput.boolean.false', 'False')
}
/**
 * The options carry booleans, while the label map is keyed by their text, hence the String call.
 */
const BOOLEAN_OPTIONS = [true, false].map((value) => ({ value, label: BOOLEAN_VALUE_LABEL_MAP[String(value)]! }))

/** Picks True, False or both for a check box. */
export function BooleanFilterRenderer({ value, onChange, disabled, className, mode = 'multiple' }: PickerProps) {
  // Anything but the two known texts is dropped: [true, 'false', 'x'] gives [true, false].
  const chosen = selectedValues(value).flatMap((text) => (text === 'true' || text === 'false' ? [text === 'true'] : []))
  const change = (values: ComboboxValue[]) => {
    const labels = Object.fromEntries(values.map((one) => [String(one), BOOLEAN_VALUE_LABEL_MAP[String(one)]!]))
    // The ?? matters here: choosing False must write false, which || would replace with the empty
    // string.
    onChange(mode === 'single' ? (values[0] ?? '') : values, labels)
  }
  const placeholder = mode === 'single' ? translate('desktop:filters.selectValue', 'Select value') : SELECT_VALUES
  return <Combobox {...{ mode, placeholder, disabled, className }} options={BOOLEAN_OPTIONS} value={chosen} onValueChange={change} />
}
