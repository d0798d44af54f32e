import type { QueryKey } from '@tanstack/react-query'
import { queryClient } from '#packages/openapi-client/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'

interface CachedQuery {
  queryKey: QueryKey
}

/** Has the lists of meetings read anew, and settles when those on screen are. */
export function refreshMeetingLists(client = queryClient): Promise<void> {
  return client.invalidateQueries({ predicate: isMeetingListQuery })
}

/** Has all that the page knows of meetings read anew. */
export function invalidateMeetingCaches(client = queryClient): void {
  detach(client.invalidateQueries({ predicate: isMeetingCacheQuery }), 'read the meetings anew')
}

/** Whether a query lists upcoming, running or past meetings. */
export function isMeetingListQuery(query: CachedQuery): boolean {
  const [resource, operation] = query.queryKey
  return (
    resource === 'infiniteMeetings' ||
    (operation === 'list' && (resource === 'meeting' || resource === 'calendar_event')) ||
    hasQueryId(query, 'getActiveMeetingsFromLocalSessions')
  )
}

function isMeetingCacheQuery(query: CachedQuery): boolean {
  return query.queryKey[0] === 'meeting' || isMeetingListQuery(query) || hasMeetingQueryId(query)
}

/** Whether a query asks for the operation of this name. */
export function hasQueryId(query: CachedQuery, id: string): boolean {
  return operationIdsOf(query).includes(id)
}

function hasMeetingQueryId(query: CachedQuery): boolean {
  return operationIdsOf(query).some((id) => /meeting/i.test(id))
}

function operationIdsOf({ queryKey }: CachedQuery): string[] {
  return queryKey.flatMap((part) => (part && typeof part === 'object' && '_id' in part && typeof part._id === 'string' ? [part._id] : []))
}
