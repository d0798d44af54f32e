/*
 * Reads contacts and domain object lists by their ids, and makes a map from id to name out of such
 * an answer. Both queries get their request from byIds and stay idle while there are no ids to ask
 * for. An answer counts as fresh for a minute, so components that ask for the same ids in that
 * time share it.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { fieldFilter, standardObject, type ListRequest } from '#packages/list-filter/index.ts'
import { ContactService, DomainObjectListService } from '#packages/openapi-client/index.ts'

const NAMES_STALE_TIME_MS = 60_000

/** The names of the records that have one, by id. */
export function extractNames<Field extends string>(
  answer: { list_data: { data: { id?: unknown } & { [name in Field]?: unknown } }[] } | undefined,
  field: Field
): Map<string, string> {
  const names = new Map<string, string>()
  for (const { data } of answer?.list_data ?? []) {
    const name = data[field]
    // A record without a string id, or with a missing or blank name, gets no entry, so a lookup
    // gives undefined and the caller decides what to show instead. The name itself is stored
    // untrimmed.
    if (typeof data.id === 'string' && typeof name === 'string' && name.trim()) names.set(data.id, name)
  }
  return names
}

export function useContactNamesQuery(contactIds: readonly string[]) {
  // Sorts a copy, so ['b', 'a'] and ['a', 'b'] share one cache entry and the caller's array keeps
  // its order.
  const ids = contactIds.toSorted()
  return useQuery({
    queryKey: ['desktop', 'contact-display-names', ids],
    queryFn: async () =>
      (await ContactService.listContactsV2ApiV1ContactsListPost({ body: byIds('contact', ids), throwOnError: true })).data,
    enabled: ids.length > 0,
    staleTime: NAMES_STALE_TIME_MS,
    // One more contact takes nobody's name off the screen.
    placeholderData: keepPreviousData
  })
}

export function useContactDisplayNames(contactIds: readonly string[]): ReadonlyMap<string, string> {
  const { data } = useContactNamesQuery(contactIds)
  return useMemo(() => extractNames(data, 'display_name'), [data])
}

export function useExcludedListRecords(listIds: string[]) {
  return useQuery({
    queryKey: ['desktop', 'exclusion-list-names', listIds],
    async queryFn() {
      const body = byIds('domain_object_list', listIds)
      return (await DomainObjectListService.listDomainObjectListsApiV1DomainObjectListsListPost({ body, throwOnError: true })).data
    },
    enabled: listIds.length > 0,
    staleTime: NAMES_STALE_TIME_MS
  })
}

/**
 * The page is as large as the number of ids: 30 ids ask for a page of 30, which has room for a
 * record for each, so no cursor is followed.
 */
function byIds(objectName: 'contact' | 'domain_object_list', ids: string[]): ListRequest {
  return {
    cursor: { page_size: ids.length },
    filter_spec: { primary_object_identifier: standardObject(objectName), filter: fieldFilter('id', 'IN', ids) }
  }
}
