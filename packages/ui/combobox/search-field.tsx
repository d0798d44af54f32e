/*
 * Connects the command field to the combobox state, which holds the text, and handles Enter before
 * the list does when the text can become a new value.
 */
import { translate } from '#packages/i18n/index.ts'
import type { KeyboardEvent } from 'react'
import { CommandInput } from '../command/command.tsx'
import { isComposing } from '../keyboard/is-composing.ts'
import type { ComboboxPartProps } from './combobox-props.ts'

/** The search field, in which Enter creates a value where the user may add some. */
export function SearchField(props: ComboboxPartProps) {
  const { combobox } = props
  const createTyped = (event: KeyboardEvent) => {
    const { search } = combobox
    if (event.key !== 'Enter' || isComposing(event) || !combobox.canCreate || !search.trim() || combobox.hasListed(search)) return
    // Otherwise the list would choose its highlighted row.
    event.preventDefault()
    // createValue leaves the search text as it is, so the field has to be emptied separately
    // afterwards.
    combobox.createValue(search)
    combobox.changeSearch('')
  }
  return (
    <CommandInput
      value={combobox.search}
      onValueChange={combobox.changeSearch}
      onKeyDown={createTyped}
      placeholder={searchPlaceholder(props)}
      wrapperClassName="h-11 shrink-0"
    />
  )
}

export function searchPlaceholder({ combobox, searchPlaceholder: placeholder, nestedSearchPlaceholder }: ComboboxPartProps): string {
  if (combobox.mode === 'tags') return translate('pkg-ui:combobox.searchOrCreate', 'Search or create...')
  // Inside a nested option the top-level placeholder is no fallback: without
  // nestedSearchPlaceholder the general text shows, even if searchPlaceholder is given.
  const given = combobox.parents.length > 0 ? nestedSearchPlaceholder : placeholder
  return given ?? translate('pkg-ui:combobox.search', 'Search...')
}
