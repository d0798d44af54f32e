/*
 * Turns an entity type and a search text into one list request and reads the matching records
 * through a query hook. The same body goes to the hooks of all three types, but only the one for
 * the asked type is enabled, and its answer is returned.
 */
import { anyOf, fieldFilter, standardObject, type ListRequest } from '#packages/list-filter/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'

export type CrmEntityType = 'account' | 'contact' | 'pipeline'

/** A record as the pickers show it. */
export interface CrmRecord {
  id: string
  display_name?: string | null
  primary_email?: string | null
  official_website?: string | null
}

const SEARCH_FIELDS: Record<CrmEntityType, string[]> = {
  account: ['display_name', 'official_website'],
  contact: ['display_name', 'primary_email'],
  pipeline: ['display_name']
}
export const SEARCH_PAGE_SIZE = 25

/** The first records whose fields hold the text; without a text simply the first. */
export function useCrmSearch(entityType: CrmEntityType, search: string): { records: CrmRecord[]; isLoading: boolean } {
  const body: ListRequest = { use_corvath_db: true, cursor: { page_size: SEARCH_PAGE_SIZE } }
  // For a contact, ' Ann ' asks for records whose display_name or primary_email contains 'ann'.
  if (search)
    body.filter_spec = {
      primary_object_identifier: standardObject(entityType),
      filter: anyOf(...SEARCH_FIELDS[entityType].map((field) => fieldFilter(field, 'CONTAINS', search.toLowerCase().trim())))
    }
  // Hooks must run in the same order on every render, so the type switches queries on and off
  // instead of choosing which hook to call.
  const queryFor = (type: CrmEntityType) => ({ requestOptions: { body }, queryOptions: { enabled: type === entityType } })
  const answers = {
    account: apiClient.AccountService.useListAccountsV2(queryFor('account')),
    contact: apiClient.ContactService.useListContactsV2(queryFor('contact')),
    pipeline: apiClient.PipelineService.useListPipelines(queryFor('pipeline'))
  }
  const { data, isLoading } = answers[entityType]
  return { records: data?.list_data.map((entry): CrmRecord => entry.data) ?? [], isLoading }
}
