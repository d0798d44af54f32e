import { isNestedOption, type ComboboxOption, type ComboboxValue } from './combobox-option.ts'

/** A copy of the callers' options that the combobox may write to, with the path of each nested one. */
export function ownOptions(options: ComboboxOption[]): ComboboxOption[] {
  const own = options.map(copyEntry)
  for (const option of own) giveChildrenParentPath(option, [])
  return own
}

/** Only entries are copied. Icons, contents and whatever else a caller keeps in them stay the caller's. */
function copyEntry(option: ComboboxOption): ComboboxOption {
  const copy = { ...option }
  if (option.options) copy.options = option.options.map(copyEntry)
  if (isNestedOption(option)) copy.children = option.children.map(copyEntry)
  return copy
}

/** Tells everything under a nested option which labels lead to it. */
export function giveChildrenParentPath(option: ComboboxOption, path: string[]): void {
  if (!isNestedOption(option)) return
  const childPath = [...path, option.label]
  for (const child of option.children) {
    child.parentPath = childPath
    giveChildrenParentPath(child, childPath)
  }
}

/** The entry of a value, however deep it lies. */
export function findSelectedOptionInChildrenRecursively(options: ComboboxOption[], value: ComboboxValue): ComboboxOption | undefined {
  const here = options.find((option) => option.value === value)
  if (here) return here
  for (const { children = [], options: grouped = [] } of options) {
    const below = findSelectedOptionInChildrenRecursively(children, value) ?? findSelectedOptionInChildrenRecursively(grouped, value)
    if (below) return below
  }
  return undefined
}

/** The place of each value in the order in which the options stand. */
export function buildOptionOrderIndex(options: ComboboxOption[]): Map<ComboboxValue, number> {
  const order = new Map<ComboboxValue, number>()
  const walk = (entries: ComboboxOption[]) => {
    for (const entry of entries) {
      if (entry.options) {
        walk(entry.options)
        continue
      }
      if (!order.has(entry.value)) order.set(entry.value, order.size)
      if (entry.children) walk(entry.children)
    }
  }
  walk(options)
  return order
}

/** The nested options to open, from the outside in, until a value is in the list. */
export function findNavigationPathToValue(options: ComboboxOption[], value: ComboboxValue): ComboboxValue[] | undefined {
  if (options.some((option) => option.value === value)) return []
  for (const option of options) {
    if (!isNestedOption(option)) continue
    const deeper = findNavigationPathToValue(nestedLeafOptions(option.children), value)
    if (deeper) return [option.value, ...deeper]
  }
  return undefined
}

/** Whether something below a nested option is selected. */
export function groupContainsSelectedValue(option: ComboboxOption, selectedValues: ComboboxValue[]): boolean {
  if (!isNestedOption(option) || selectedValues.length === 0) return false
  return selectedValues.some((value) => findSelectedOptionInChildrenRecursively(option.children, value))
}

/** The entries of a list, with the options of each group in the group's place. */
export function nestedLeafOptions(options: ComboboxOption[]): ComboboxOption[] {
  return options.flatMap((option) => option.options ?? option)
}

/** How many entries a list has, not counting the headings of its groups. */
export function nestedLeafCount(options: ComboboxOption[]): number {
  return options.reduce((count, option) => count + (option.options?.length ?? 1), 0)
}

/** The same options with one more at the end of the list that the path leads to. */
export function addOption(options: ComboboxOption[], path: ComboboxValue[], added: ComboboxOption): ComboboxOption[] {
  const [next, ...rest] = path
  if (next === undefined) return [...options, added]
  return options.map((option) => {
    if (option.options) return { ...option, options: addOption(option.options, path, added) }
    return option.value === next && isNestedOption(option) ? { ...option, children: addOption(option.children, rest, added) } : option
  })
}
