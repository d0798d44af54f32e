import type { ReactNode } from 'react'
import type { IconView } from '../icon/icon-view.ts'

export type ComboboxValue = string | number | boolean

/**
 * An entry of a combobox. With `options` it is a group: a heading over its options. With `children` it is a nested option,
 * which opens a further list. Otherwise it is a plain option, which can be chosen.
 */
export interface ComboboxOption {
  /** Tells the entries of one list apart. */
  value: ComboboxValue
  label: string
  /** Found by the search like the label. */
  searchText?: string
  icon?: IconView

  /** Cannot be chosen or taken back. */
  disabled?: boolean
  /** Not offered any more. Where it is still selected it shows as deactivated. */
  hidden?: boolean
  hideCheckbox?: boolean
  deleteButtonDisabled?: boolean

  options?: ComboboxOption[]

  children?: ComboboxOption[]
  /** Shows in place of the children. */
  childrenContent?: ReactNode
  /** Told each time the user opens the children. */
  onNavigate?: () => void

  /** The labels of the nested options above this one. The combobox writes it, into entries of its own. */
  parentPath?: string[]
}

/** An option as a caller's own drawing receives it. */
export type RenderedOption = ComboboxOption & { isSelected: boolean }

export type ComboboxMode = 'single' | 'multiple' | 'tags'

export function isNestedOption(option: ComboboxOption): option is ComboboxOption & { children: ComboboxOption[] } {
  return Array.isArray(option.children)
}
