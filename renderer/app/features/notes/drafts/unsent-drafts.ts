import { queryOptions } from '@tanstack/react-query'

/** The signed-in user's records on this device that hold text or a title that the backend may not have. */
export const unsentDraftsQuery = queryOptions({
  queryKey: ['note-drafts', 'unsent'],
  queryFn: () => window.desktopBridge.noteDraft.listUnsent()
})
