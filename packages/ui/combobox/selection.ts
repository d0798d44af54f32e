import type { ComboboxOption, ComboboxValue } from './combobox-option.ts'
import { findSelectedOptionInChildrenRecursively } from './option-tree.ts'

/** Whether two selections hold the same values in the same order. */
export function areValuesEqual(one: ComboboxValue[], other: ComboboxValue[]): boolean {
  return one.length === other.length && one.every((value, index) => value === other[index])
}

/** The options of the selected values, in the order of the selection. A value without an option is left out. */
export function getSelectedOptions(options: ComboboxOption[], selectedValues: ComboboxValue[]): ComboboxOption[] {
  return selectedValues.flatMap((value) => {
    for (const option of options) {
      const found = findSelectable(option, value)
      if (found) return found
    }
    return []
  })
}

/** A heading or a nested option is never itself the selected one. */
function findSelectable(option: ComboboxOption, value: ComboboxValue): ComboboxOption | undefined {
  if (option.options) {
    return (
      option.options.find((grouped) => grouped.value === value) ??
      findSelectedOptionInChildrenRecursively(
        option.options.flatMap(({ children = [] }) => children),
        value
      )
    )
  }
  if (option.children) return findSelectedOptionInChildrenRecursively(option.children, value)
  return option.value === value ? option : undefined
}

/** Selected options as the trigger shows them: the pinned ones first, and each part in the order of all options. */
export function orderSelected(
  selected: ComboboxOption[],
  pinnedValues: ComboboxValue[],
  order: Map<ComboboxValue, number>
): ComboboxOption[] {
  const rank = ({ value }: ComboboxOption) => (pinnedValues.includes(value) ? 0 : 1)
  const place = ({ value }: ComboboxOption) => order.get(value) ?? order.size
  return selected.toSorted((one, other) => rank(one) - rank(other) || place(one) - place(other))
}

/** The selected values that "Clear all" leaves alone, because their options are disabled. */
export function findProtectedValues(options: ComboboxOption[], selectedValues: ComboboxValue[]): ComboboxValue[] {
  return selectedValues.filter((value) => findSelectedOptionInChildrenRecursively(options, value)?.disabled)
}
