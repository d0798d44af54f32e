/*
 * Loads options through the caller's query function and shows them in a combobox, with a skeleton
 * before the first result and a retry row after a failure. The search text, the chosen values and
 * the caller's key together identify a query, so a change to one of them may load again while the
 * earlier options stay visible. Edits go out as text values with a map of their labels. Labels for
 * values that were already stored are told separately, once options that contain them arrive.
 */
import { keepPreviousData, useQuery, type QueryKey } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, Combobox, Skeleton, type ComboboxValue } from '#packages/ui/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { useDebouncedSearch } from '../../../../base/records/use-debounced-search.ts'
import { isEmpty } from '../../model/condition.ts'
import type { FieldEditorProps, FieldOption } from '../../model/filter-field.ts'

const OPTIONS_STALE_TIME_MS = 5 * 60_000

export const SELECT_VALUES = translate('desktop:filters.selectValues', 'Select values')

export interface PickerProps extends FieldEditorProps {
  mode?: 'single' | 'multiple'
}

interface AsyncComboboxProps extends PickerProps {
  queryKey: QueryKey
  /**
   * It gets the chosen values along with the search text, so an answer can depend on both.
   */
  queryFn: (search: string, currentValues: string[]) => Promise<FieldOption[]>
  placeholder: string
  /** The backend searches, where otherwise the options that were loaded are searched. */
  serverSearch?: boolean
}

/** Picks among options that the backend has, and tells their labels along with the values. */
export function AsyncCombobox(props: AsyncComboboxProps) {
  const {
    queryKey,
    queryFn,
    onChange,
    onValueLabelsLoaded,
    disabled,
    className,
    mode = 'multiple',
    placeholder,
    serverSearch = false
  } = props
  const values = selectedValues(props.value)
  const [isOpen, setIsOpen] = useState(false)
  const { search, setSearch, debouncedSearch } = useDebouncedSearch()
  // Without server search this stays empty, so typing filters the loaded options and never changes
  // the query key.
  const asked = serverSearch ? debouncedSearch : ''
  // The values array is new on every render, but query keys are compared by content, so that alone
  // starts no new request.
  const query = useQuery({
    queryKey: [...queryKey, asked, values],
    // The search is stored with its options, so it is known which text the visible list answers.
    // If the list was loaded for 'ac' and the user has typed 'acme', the two differ and the list
    // shows as loading until the new answer is in. Comparing texts covers the debounce pause as
    // well, when no request is running yet.
    queryFn: async () => ({ search: asked, options: await queryFn(asked, values) }),
    staleTime: OPTIONS_STALE_TIME_MS,
    refetchOnMount: true,
    placeholderData: keepPreviousData
  })
  const options = query.data?.options

  /** What was chosen before the picker showed, until its labels have been told. */
  const unlabelled = useRef(values)
  // The first options that contain a stored value report its label and empty the list, so later
  // loads do not report again. If nothing matches, or nobody listens yet, the list is kept for the
  // next run.
  useEffect(() => {
    const found = options?.filter(({ value }) => unlabelled.current.includes(value))
    if (!found?.length || !onValueLabelsLoaded) return
    unlabelled.current = []
    onValueLabelsLoaded(Object.fromEntries(found.map(({ value, label }) => [value, label])))
  }, [options, onValueLabelsLoaded])

  // Earlier data stands in while a new key loads, so the skeleton shows on the first load and not
  // after each pick or search.
  if (query.isPending) return <Skeleton className="h-8 w-full rounded-none" />
  if (query.isError) return <LoadFailure onRetry={() => detach(query.refetch(), 'load the values again')} />

  const change = (chosen: ComboboxValue[]) => {
    const texts = chosen.map(String)
    // A value whose option is not among those loaded is labelled with its own text, so every
    // chosen value has an entry.
    const labels = Object.fromEntries(texts.map((text) => [text, options?.find(({ value }) => value === text)?.label ?? text]))
    // In single mode the value is a bare text, and clearing it writes an empty string; otherwise
    // it is always a list.
    onChange(mode === 'single' ? (texts[0] ?? '') : texts, labels)
  }
  const changeOpen = (opens: boolean) => {
    setIsOpen(opens)
    // Closing drops the search, so the picker opens with the full list next time.
    if (!opens) setSearch('')
  }
  return (
    <Combobox
      {...{ options, mode, placeholder, disabled, className }}
      value={values}
      onValueChange={change}
      onOpenChange={changeOpen}
      // A pick loads too, but must not take the list away under the pointer.
      {...(serverSearch && {
        searchValue: search,
        onSearchChange: setSearch,
        disableLocalFilter: true,
        loading: isOpen && query.data.search !== search
      })}
    />
  )
}

export function selectedValues(value: unknown): string[] {
  // Values become text because they are compared with option values, which are strings: [1, 2]
  // gives ['1', '2'].
  if (Array.isArray(value)) return value.map(String)
  return isEmpty(value) ? [] : [String(value)]
}

function LoadFailure({ onRetry }: { onRetry: () => void }) {
  return (
    <div role="alert" className="flex h-7.5 items-center justify-between gap-2 pr-1 pl-2 text-table-cell text-secondary">
      <span className="truncate">{translate('desktop:filters.loadFailed', 'Could not load values')}</span>
      <Button variant="ghost" size="xs" onClick={onRetry}>
        {translate('shared:actions.retry', 'Retry')}
      </Button>
    </div>
  )
}
