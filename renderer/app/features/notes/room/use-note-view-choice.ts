import { apiClient } from '#packages/openapi-client/index.ts'

/** A note that is seconds old may have no view yet. */
const MISSING_VIEW_INTERVAL_MS = 1000

/** The view of a note that the user writes in: the preferred one while the note has it, else the default one, else the first. */
export function useNoteViewChoice(noteId: string | null | undefined, preferredViewId?: string | null) {
  const { data, error, isFetched, refetch } = apiClient.NoteService.useListNoteViews({
    requestOptions: { path: { note_id: noteId ?? '' }, body: { render_content: false } },
    queryOptions: {
      enabled: !!noteId,
      staleTime: 30_000,
      refetchOnWindowFocus: false,
      refetchOnMount: true,
      refetchInterval: ({ state }) => (state.data?.length ? false : MISSING_VIEW_INTERVAL_MS),
      refetchIntervalInBackground: true
    }
  })
  const view = data?.find(({ id }) => id === preferredViewId) ?? data?.find(({ is_default }) => is_default) ?? data?.[0]
  return { viewId: view?.id, isMissing: !!noteId && isFetched && !view, error, refetch }
}
