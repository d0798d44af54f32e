import type { QueryClient } from '@tanstack/react-query'
import { detach } from '../error-reporting/detach.ts'

/**
 * Empties the cache of what was read for the last account. Queries that something on the page still looks at are read anew; with
 * the others gone, nothing is left for anybody to find.
 */
export function forgetCachedAnswers(queryClient: QueryClient): void {
  const cache = queryClient.getQueryCache()
  for (const query of cache.getAll()) if (query.getObserversCount() === 0) cache.remove(query)
  detach(queryClient.resetQueries(), 'read anew what the page shows')
}
