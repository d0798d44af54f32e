import type { ComboboxOption, ComboboxValue } from './combobox-option.ts'

export interface ListOptions {
  search: string
  /** Whether the search leaves out what does not match. Callers that search elsewhere turn it off. */
  isFiltering: boolean
  /** Whether a text that matches nothing is offered as a new option. */
  canCreate: boolean
  /** Values that stand first while nothing is searched. */
  pinnedValues: ComboboxValue[]
}

/** The entries that one level of the combobox lists, in their order. */
export function listOptions(options: ComboboxOption[], { search, isFiltering, canCreate, pinnedValues }: ListOptions): ComboboxOption[] {
  const typed = search.trim()
  const matches = matcher(isFiltering ? typed : '')
  const kept = options.flatMap((option) => keepMatching(option, matches))

  if (typed) return kept.length === 0 && canCreate ? [{ value: typed, label: typed }] : kept
  const isPinnedSelection = ({ value }: ComboboxOption) => pinnedValues.includes(value)
  return [...kept.filter(isPinnedSelection), ...kept.filter((option) => !isPinnedSelection(option))]
}

type Matcher = (option: ComboboxOption) => boolean

function matcher(term: string): Matcher {
  const wanted = term.toLowerCase()
  return ({ label, searchText }) => (searchText ? `${label} ${searchText}` : label).toLowerCase().includes(wanted)
}

/** The entry, or nothing. A group that matches keeps all its options, any other only those that match. */
function keepMatching(option: ComboboxOption, matches: Matcher): ComboboxOption[] {
  if (!option.options) return !option.hidden && matches(option) ? [option] : []
  const visible = option.options.filter(({ hidden }) => !hidden)
  const kept = matches(option) ? visible : visible.filter(matches)
  return kept.length > 0 ? [{ ...option, options: kept }] : []
}
