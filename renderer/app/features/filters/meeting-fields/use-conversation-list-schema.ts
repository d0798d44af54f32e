/*
 * Loads the meeting schema through a cached query and converts it to filter and sort fields. While
 * there is no schema, also after a failed request, the fallback filter fields serve and nothing
 * can be sorted by.
 */
import { useMemo } from 'react'
import { standardObject } from '#packages/list-filter/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import {
  conversationSchemaToFilterFields,
  conversationSchemaToSortFields,
  createConversationFallbackFilterFields
} from './conversation-fields.ts'

const MEETING_OBJECT_ID = standardObject('meeting')
const SCHEMA_STALE_TIME_MS = 30 * 60_000
const SCHEMA_GC_TIME_MS = 60 * 60_000
/**
 * Built once for the module, so renders without a schema share the same array.
 */
const FALLBACK_FILTER_FIELDS = createConversationFallbackFilterFields()

/** What meetings can be filtered and sorted by. Nobody has to wait for the backend's schema: until it is there, three fields serve. */
export function useConversationListSchema({ enabled = true }: { enabled?: boolean } = {}) {
  // A schema in the cache is reused on a new mount even when stale, since both refetch triggers
  // are off.
  const { data: schema } = apiClient.MetadataService.useGetNormalizedOrganizationObjectViewSchema({
    requestOptions: { body: MEETING_OBJECT_ID },
    queryOptions: {
      staleTime: SCHEMA_STALE_TIME_MS,
      gcTime: SCHEMA_GC_TIME_MS,
      refetchOnMount: false,
      refetchOnWindowFocus: false,
      enabled
    }
  })
  // Consumers get the same object from render to render until the schema changes.
  return useMemo(
    () => ({
      filterFields: schema ? conversationSchemaToFilterFields(schema) : FALLBACK_FILTER_FIELDS,
      sortFields: schema ? conversationSchemaToSortFields(schema) : [],
      isLoading: false,
      isUnavailable: false
    }),
    [schema]
  )
}
