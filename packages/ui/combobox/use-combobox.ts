import { useEffect, useMemo, useRef, useState } from 'react'
import { useFollowingState } from '../state/use-following-state.ts'
import { useLatestCallback } from '../state/use-latest-callback.ts'
import { isNestedOption, type ComboboxMode, type ComboboxOption, type ComboboxValue } from './combobox-option.ts'
import { listOptions } from './listed-options.ts'
import { resolveLevel } from './navigation.ts'
import {
  addOption,
  buildOptionOrderIndex,
  findNavigationPathToValue,
  findSelectedOptionInChildrenRecursively,
  ownOptions
} from './option-tree.ts'
import { areValuesEqual, findProtectedValues, getSelectedOptions, orderSelected } from './selection.ts'

/** Longer search texts are cut. */
export const MAX_SEARCH_INPUT_LENGTH = 200

export interface ComboboxChoiceProps {
  options?: ComboboxOption[]
  /** The selection, where the caller holds it. */
  value?: ComboboxValue[]
  /** The first selection, where the combobox holds it. */
  defaultValue?: ComboboxValue[]
  /** Told the whole selection after every change. */
  onValueChange?: (values: ComboboxValue[]) => void
  /** One value, a set of values, or a set to which the user may add values of their own. */
  mode?: ComboboxMode
  disabled?: boolean
  /** Whether the mode "tags" creates values. */
  allowCreate?: boolean
  /** Told each created value before it is selected. */
  onCreate?: (value: string) => void
  /** Leaves the options in their order, where otherwise the selected ones stand first. */
  disableSelectedReorder?: boolean
  /** Leaves the search to the caller. */
  disableLocalFilter?: boolean
  /** The text in the search field, where the caller holds it. */
  searchValue?: string
  onSearchChange?: (search: string) => void
  /** Whether a choice in the mode "single" closes the list. */
  autoCloseOnSelect?: boolean
  /** Opens or closes the list whenever it changes. In between the combobox does so itself. */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  /** Told each time the list closes. */
  onBlur?: () => void
  /** Leaves the list at its start, where otherwise it opens at the selected option. */
  disableAutoScroll?: boolean
}

/** What a combobox remembers while its list is open. */
interface Visit {
  search: string
  /** The nested options that have been entered, from the outside in. */
  parentOptionList: ComboboxValue[]
  /** What was selected when the list opened. It stays on top, so that nothing jumps away under the pointer. */
  pinnedValues: ComboboxValue[]
}

const NO_VALUES: ComboboxValue[] = []
const NO_OPTIONS: ComboboxOption[] = []

/** The state of a combobox and all that can be done to it. */
export function useCombobox({
  options = NO_OPTIONS,
  value,
  defaultValue = NO_VALUES,
  onValueChange,
  mode = 'multiple',
  disabled = false,
  allowCreate = false,
  onCreate,
  disableSelectedReorder = false,
  disableLocalFilter = false,
  searchValue,
  onSearchChange,
  autoCloseOnSelect = true,
  open,
  onOpenChange,
  onBlur,
  disableAutoScroll = false
}: ComboboxChoiceProps) {
  const isSingle = mode === 'single'
  const canCreate = mode === 'tags' && allowCreate

  const [tree, setTree] = useFollowingState(options, ownOptions)
  const [firstOptions] = useState(tree)
  const [selectedValues, setSelectedValues] = useFollowingState<ComboboxValue[], ComboboxValue[] | undefined>(
    value,
    (given, current = defaultValue) => (given === undefined || areValuesEqual(given, current) ? current : given)
  )
  const [isPopoverOpen, setIsPopoverOpen] = useFollowingState(open, Boolean)
  const [visit, setVisit] = useFollowingState<Visit, boolean>(isPopoverOpen, (opens, last) => {
    // While the list fades away it still shows what it showed.
    if (!opens && last) return last
    const [selected] = selectedValues
    const startsAtSelected = isSingle && selected !== undefined && !disableAutoScroll
    return {
      search: '',
      parentOptionList: (startsAtSelected && findNavigationPathToValue(tree, selected)) || [],
      pinnedValues: selectedValues
    }
  })
  const { search, parentOptionList } = visit

  const wasOpen = useRef(isPopoverOpen)
  useEffect(() => {
    if (wasOpen.current && !isPopoverOpen) onBlur?.()
    wasOpen.current = isPopoverOpen
  }, [isPopoverOpen, onBlur])

  const { currentOptions, parents } = useMemo(() => resolveLevel(tree, parentOptionList), [tree, parentOptionList])
  const hasFixedOrder = isSingle || disableSelectedReorder
  const filteredOptions = useMemo(
    () =>
      listOptions(currentOptions, {
        search,
        isFiltering: !disableLocalFilter,
        canCreate,
        pinnedValues: hasFixedOrder ? [] : visit.pinnedValues
      }),
    [currentOptions, search, disableLocalFilter, canCreate, hasFixedOrder, visit.pinnedValues]
  )

  const order = useMemo(() => buildOptionOrderIndex(tree), [tree])
  const selectedOptions = useMemo(() => {
    const found = getSelectedOptions(tree, selectedValues)
    return hasFixedOrder ? found : orderSelected(found, isPopoverOpen ? visit.pinnedValues : selectedValues, order)
  }, [tree, selectedValues, hasFixedOrder, isPopoverOpen, visit.pinnedValues, order])
  const protectedValues = useMemo(() => findProtectedValues(tree, selectedValues), [tree, selectedValues])

  const changeOpen = (opens: boolean) => {
    if (disabled) return
    setIsPopoverOpen(opens)
    onOpenChange?.(opens)
  }

  const changeSearch = (text: string) => {
    const cut = text.slice(0, MAX_SEARCH_INPUT_LENGTH)
    setVisit((current) => ({ ...current, search: cut }))
    onSearchChange?.(cut)
  }

  const clearSearch = () => {
    if (searchValue || search) changeSearch('')
  }

  const updateValue = (values: ComboboxValue[]) => {
    if (value === undefined) setSelectedValues(values)
    onValueChange?.(values)
  }

  /** Adds a value of the user's own. What is created is only ever selected, and only once. */
  const createValue = (created: string) => {
    onCreate?.(created)
    setTree((current) => addOption(current, parentOptionList, { value: created, label: created }))
    if (!selectedValues.includes(created)) updateValue([...selectedValues, created])
  }

  const handleSelect = (selected: ComboboxValue) => {
    if (isSingle) {
      if (autoCloseOnSelect) changeOpen(false)
      else clearSearch()
      return updateValue([selected])
    }
    // The search offers a text that matches nothing as an option, which the list doesn't have yet.
    const isNew = canCreate && !findSelectedOptionInChildrenRecursively(currentOptions, selected)
    if (isNew) return createValue(String(selected))
    const others = selectedValues.filter((other) => other !== selected)
    updateValue(others.length < selectedValues.length ? others : [...selectedValues, selected])
  }

  const enter = (option: ComboboxOption) => {
    if (!option.children?.length && !option.childrenContent) return
    clearSearch()
    setVisit((current) => ({ ...current, parentOptionList: [...current.parentOptionList, option.value] }))
    option.onNavigate?.()
  }

  const handleOptionClick = useLatestCallback((option: ComboboxOption) => {
    if (isNestedOption(option)) enter(option)
    else handleSelect(option.value)
  })

  return {
    mode,
    canCreate,
    isPopoverOpen: isPopoverOpen && !disabled,
    changeOpen,
    search: searchValue ?? search,
    changeSearch,
    parents,
    goBack: () => {
      clearSearch()
      setVisit((current) => ({ ...current, parentOptionList: current.parentOptionList.slice(0, -1) }))
    },
    filteredOptions,
    selectedValues,
    selectedOptions,
    hasDeselectableValues: protectedValues.length < selectedValues.length,
    /** The option of a value on the top level, also if the caller has put other options in its place since the start. */
    findKnownOption: (known: ComboboxValue) => [...tree, ...firstOptions].find((option) => option.value === known),
    handleOptionClick,
    createValue,
    /** Whether the open list has an option of exactly this value. Options in groups don't count. */
    hasListed: (text: string) => currentOptions.some((option) => option.value === text),
    handleClear: () => updateValue([]),
    handleClearAll: () => updateValue(protectedValues),
    /** Takes a value away at once, even if the caller holds the selection. */
    removeValue: (removed: ComboboxValue) => {
      const rest = selectedValues.filter((selected) => selected !== removed)
      setSelectedValues(rest)
      setVisit((current) => ({ ...current, pinnedValues: rest }))
      onValueChange?.(rest)
    },
    removeLast: () => {
      const last = selectedOptions.at(-1)?.value ?? selectedValues.at(-1)
      if (last !== undefined) updateValue(selectedValues.filter((selected) => selected !== last))
    }
  }
}

export type ComboboxState = ReturnType<typeof useCombobox>
