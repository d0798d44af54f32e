import { isNestedOption, type ComboboxOption, type ComboboxValue } from './combobox-option.ts'
import { findSelectedOptionInChildrenRecursively } from './option-tree.ts'

export interface ComboboxLevel {
  /** The entries of the list that is open. */
  currentOptions: ComboboxOption[]
  /** The nested options that lead to it, from the outside in. */
  parents: ComboboxOption[]
}

/** The list that a path of nested options leads to. The path ends early where an option of it is gone. */
export function resolveLevel(options: ComboboxOption[], path: ComboboxValue[]): ComboboxLevel {
  const parents: ComboboxOption[] = []
  let currentOptions = options
  for (const value of path) {
    const parent = findSelectedOptionInChildrenRecursively(currentOptions, value)
    if (!parent || !isNestedOption(parent)) break
    parents.push(parent)
    currentOptions = parent.children
  }
  return { currentOptions, parents }
}

const MAX_SHOWN_SEGMENTS = 2
const MAX_SHORTENED_LENGTH = 15
const MAX_LENGTH_WITHOUT_TOOLTIP = 20

export interface BreadcrumbSegmentText {
  text: string
  /** The whole label, where it may not show. */
  tooltip?: string
}

/** The way to the open list in few words: of a long one only the end, after an ellipsis. */
export function breadcrumbSegments(labels: string[]): BreadcrumbSegmentText[] {
  if (labels.length <= MAX_SHOWN_SEGMENTS) {
    return labels.map((label) => ({ text: label, tooltip: label.length > MAX_LENGTH_WITHOUT_TOOLTIP ? label : undefined }))
  }
  const [secondToLast, last] = labels.slice(-MAX_SHOWN_SEGMENTS) as [string, string]
  const shortened = truncateSegment(secondToLast, MAX_SHORTENED_LENGTH)
  return [{ text: '...' }, { text: shortened, tooltip: shortened === secondToLast ? undefined : secondToLast }, { text: last }]
}

export function truncateSegment(text: string, maxLength = 40): string {
  return text.length > maxLength ? `${text.slice(0, maxLength)}...` : text
}

const steps: Record<string, (from: number, count: number) => { start: number; direction: 1 | -1 }> = {
  ArrowDown: (from) => ({ start: from + 1, direction: 1 }),
  ArrowUp: (from) => ({ start: from < 0 ? 0 : from - 1, direction: -1 }),
  Home: () => ({ start: 0, direction: 1 }),
  End: (_from, count) => ({ start: count - 1, direction: -1 })
}

/** Whether a key moves the highlight through a list. */
export function isNavigationKey(key: string): boolean {
  return key in steps
}

/** The entry that a key moves the highlight to, passing over disabled ones. Past the end of the list there is none. */
export function nextHighlighted(options: ComboboxOption[], highlighted: number, key: string): number | undefined {
  const step = steps[key]?.(highlighted, options.length)
  if (!step) return undefined
  for (let index = step.start; index >= 0 && index < options.length; index += step.direction) {
    if (!options[index]!.disabled) return index
  }
  return undefined
}
