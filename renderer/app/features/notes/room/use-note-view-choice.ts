import { apiClient } from '#packages/openapi-client/index.ts'
import { missingAnswerInterval } from '../../../base/network/missing-answer-interval.ts'

/** The view of a note that the user writes in: the preferred one while the note has it, else the default one, else the first. */
export function useNoteViewChoice(noteId: string | null | undefined, preferredViewId?: string | null) {
  const { data, error, isFetched, refetch } = apiClient.NoteService.useListNoteViews({
    requestOptions: { path: { note_id: noteId ?? '' }, body: { render_content: false } },
    queryOptions: {
      enabled: !!noteId,
      staleTime: 30_000,
      refetchOnWindowFocus: false,
      refetchOnMount: true,
      refetchOnReconnect: true,
      // A note that is seconds old may have no view yet.
      refetchInterval: ({ state }) => (state.data?.length ? false : missingAnswerInterval(state)),
      refetchIntervalInBackground: true
    }
  })
  const view = data?.find(({ id }) => id === preferredViewId) ?? data?.find(({ is_default }) => is_default) ?? data?.[0]
  return { viewId: view?.id, isMissing: !!noteId && isFetched && !view, error, refetch }
}
