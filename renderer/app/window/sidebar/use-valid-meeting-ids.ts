import { useMemo } from 'react'
import { fieldFilter, standardObject, type ListRequest } from '#packages/list-filter/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'

const MAX_MEETING_LIST_PAGE_SIZE = 200
const FRESH_MS = 5 * 60_000
const CACHED_MS = 30 * 60_000

/**
 * Asks the backend which of these meetings still exist, and gives their titles by their ids. There is no answer while it is on its
 * way, or when it names no meetings at all.
 */
export function useValidMeetingIds(meetingIds: readonly string[]): ReadonlyMap<string, string | null | undefined> | undefined {
  const { data } = apiClient.MeetingService.useListMeetingsV2({
    requestOptions: { body: buildValidMeetingIdsRequestBody(meetingIds) },
    queryOptions: { enabled: meetingIds.length > 0, staleTime: FRESH_MS, gcTime: CACHED_MS, refetchOnMount: true }
  })
  // A malformed answer may lack the list that its type promises. It says nothing about the meetings, so they all stay.
  const entries: { data?: { id?: string; title?: string | null } }[] | undefined = data?.list_data
  return useMemo(
    () => entries && new Map(entries.flatMap(({ data: meeting }) => (meeting?.id ? [[meeting.id, meeting.title]] : []))),
    [entries]
  )
}

export function buildValidMeetingIdsRequestBody(meetingIds: readonly string[]): ListRequest {
  return {
    use_corvath_db: true,
    hydrate_ui_fields: false,
    filter_spec: { primary_object_identifier: standardObject('meeting'), filter: fieldFilter('id', 'IN', [...meetingIds]) },
    cursor: { page_index: 1, page_size: meetingIdLookupPageSize(meetingIds) }
  }
}

/** How long a page has to be to hold each of these meetings, as far as the backend allows. */
function meetingIdLookupPageSize({ length }: readonly string[]): number {
  return Math.min(Math.max(length, 1), MAX_MEETING_LIST_PAGE_SIZE)
}
