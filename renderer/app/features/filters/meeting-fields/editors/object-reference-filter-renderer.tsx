import type { ObjectIdentifier } from '#packages/list-filter/index.ts'
import { AsyncCombobox, SELECT_VALUES, type PickerProps } from './async-combobox.tsx'
import { joinOptions, loadObjectOptions, supportsServerSearch } from './object-options.ts'

/** Picks records of one type. Those that are chosen are loaded on their own, so they keep their names whatever is searched. */
export function ObjectReferenceFilterRenderer({
  objectIdentifier: object,
  ...props
}: PickerProps & { objectIdentifier: ObjectIdentifier }) {
  const load = async (search: string, ids: string[]) =>
    joinOptions(await Promise.all([ids.length > 0 ? loadObjectOptions(object, '', ids) : [], loadObjectOptions(object, search)]))
  return (
    <AsyncCombobox
      {...props}
      queryKey={['conversation-filter-object-options', object]}
      queryFn={load}
      placeholder={SELECT_VALUES}
      serverSearch={supportsServerSearch(object)}
    />
  )
}
