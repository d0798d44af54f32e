/*
 * Lets the user search their contact lists and pick one. The debounced text drives a query to the
 * backend, and its answer is read twice: once for the active lists to offer, once for the text
 * that explains an empty picker. Inactive lists are held back from the choice but still count for
 * that explanation.
 */
import { useQuery } from '@tanstack/react-query'
import { allOf, fieldFilter, standardObject, type ListAnswer, type RecordEntry } from '#packages/list-filter/index.ts'
import { DomainObjectListService } from '#packages/openapi-client/index.ts'
import type { DomainObjectList } from '#packages/openapi-client/operations/index.ts'
import { SearchCommand } from './search-command.tsx'
import { SEARCH_PAGE_SIZE } from './use-crm-search.ts'
import { useDebouncedSearch } from './use-debounced-search.ts'

type ContactLists = ListAnswer<RecordEntry<DomainObjectList>>

interface ContactList {
  id: string
  name: string
}

interface ContactListSearchSelectProps {
  onSelect: (id: string, name: string) => void
  /** Lists that are chosen already. */
  excludeIds?: readonly string[]
}

/** Finds one of the user's contact lists. */
export function ContactListSearchSelect({ onSelect, excludeIds = [] }: ContactListSearchSelectProps) {
  const { search, setSearch, debouncedSearch, isBehind } = useDebouncedSearch()
  // The search is part of the key, so each text has its own cached answer and a late one can't
  // replace the results of a newer text.
  const { data, isLoading, isError } = useQuery({
    queryKey: ['desktop', 'contact-list-search', debouncedSearch],
    queryFn: () => findContactLists(debouncedSearch)
  })
  return (
    <SearchCommand
      search={search}
      onSearchChange={setSearch}
      placeholder="Search lists..."
      isLoading={isLoading || isBehind}
      loadingLabel="Loading lists"
      emptyText={describeEmptyListPicker({ response: data, search: debouncedSearch, isError })}
      items={toListRecords(data).filter(({ id }) => !excludeIds.includes(id))}
      onSelect={({ id, name }) => onSelect(id, name)}
    >
      {({ name }) => name}
    </SearchCommand>
  )
}

/**
 * Asks for one page of contact lists, narrowed by name only when there is a search. `throwOnError`
 * turns a failed request into a rejection, which is what sets `isError` for the picker.
 */
async function findContactLists(search: string): Promise<ContactLists> {
  const conditions = [fieldFilter('item_type', 'EQ', 'CONTACT')]
  if (search) conditions.push(fieldFilter('name', 'CONTAINS', search.toLowerCase().trim()))
  const { data } = await DomainObjectListService.listDomainObjectListsApiV1DomainObjectListsListPost({
    body: {
      cursor: { page_size: SEARCH_PAGE_SIZE },
      filter_spec: { primary_object_identifier: standardObject('domain_object_list'), filter: allOf(...conditions) }
    },
    throwOnError: true
  })
  return data
}

/** Says why the picker has nothing to offer. */
export function describeEmptyListPicker({
  response,
  search,
  isError
}: {
  response: ContactLists | undefined
  search: string
  isError: boolean
}): string {
  // Comes first because a failed query may have no response, which would otherwise read as having
  // no lists.
  if (isError) return "Couldn't load lists. Close and try again."
  if (readListData(response).some(isInactive))
    return search
      ? 'Only inactive lists match. Inactive lists can’t be excluded.'
      : 'Your contact lists are all inactive. Inactive lists can’t be excluded.'
  return search ? 'No lists found' : 'No contact lists yet'
}

function toListRecords(response: ContactLists | undefined): ContactList[] {
  return readListData(response).filter((list) => !isInactive(list))
}

/**
 * Drops entries without a text for both id and name, as they could not be shown or selected. A
 * list with only an id therefore counts as absent, and no response at all gives an empty array.
 */
function readListData(response: ContactLists | undefined) {
  const lists = response?.list_data.map(({ data }) => data) ?? []
  return lists.filter((list): list is DomainObjectList & ContactList => typeof list.id === 'string' && typeof list.name === 'string')
}

function isInactive({ processing_status }: DomainObjectList): boolean {
  return processing_status === 'INACTIVE'
}
