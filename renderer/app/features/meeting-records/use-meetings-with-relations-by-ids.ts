/*
 * Fetches a batch of meetings by id in one list request and returns them as a map, so that callers
 * find each by its id whatever the order of the answer. The map is empty while nothing has loaded.
 */
import { useMemo } from 'react'
import { fieldFilter, standardObject, type ListRequest } from '#packages/list-filter/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'

const MAX_PAGE_SIZE = 200
const RELATIONSHIPS = ['dca__meeting__to__account', 'dca__meeting__to__pipeline']

/** Reads several meetings, with their accounts and opportunities, in one request. */
export function useMeetingsWithRelationsByIds(ids: string[], options: { hydrateUiFields?: boolean } = {}) {
  // With no ids the hook still runs and builds a body, as hooks must, but enabled keeps the
  // request from being sent.
  const { data, isLoading } = apiClient.MeetingService.useListMeetingsV2({
    requestOptions: { body: buildMeetingsWithRelationsRequestBody(ids, options) },
    queryOptions: { enabled: ids.length > 0, staleTime: 5 * 60_000, gcTime: 30 * 60_000, refetchOnWindowFocus: false }
  })
  // The map stays the same object until new data comes, so callers may use it as a dependency.
  // Records without an id are left out.
  const byId = useMemo(
    () => new Map<string, MeetingEntry>(data?.list_data.flatMap((record) => (record.data?.id ? [[record.data.id, record] as const] : []))),
    [data]
  )
  return { byId, isLoading }
}

/**
 * The page is as large as the list of ids, held between 1 and 200: 0 ids give 1, 40 give 40 and
 * 500 give 200.
 */
function buildMeetingsWithRelationsRequestBody(ids: string[], { hydrateUiFields = true }): ListRequest {
  return {
    use_corvath_db: true,
    hydrate_ui_fields: hydrateUiFields,
    filter_spec: { primary_object_identifier: standardObject('meeting'), filter: fieldFilter('id', 'IN', ids) },
    ordered_object_fields: RELATIONSHIPS.map((relationship_id) => ({ relationship_id, field: { path: ['id'] } })),
    cursor: { page_index: 1, page_size: Math.min(Math.max(ids.length, 1), MAX_PAGE_SIZE) }
  }
}
