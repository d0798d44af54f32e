import { apiClient } from '#packages/openapi-client/index.ts'
import type { NoteView } from '#packages/openapi-client/operations/index.ts'
import { missingAnswerInterval } from '../../../base/network/missing-answer-interval.ts'

/** The view that the user writes in: the preferred one while the note has it, else the default one, else the first. */
export function chooseNoteView(views: NoteView[] | undefined, preferredViewId?: string | null): NoteView | undefined {
  return views?.find(({ id }) => id === preferredViewId) ?? views?.find(({ is_default }) => is_default) ?? views?.[0]
}

/** The view of a note that the user writes in, as soon as there is one. */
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
  const view = chooseNoteView(data, preferredViewId)
  return { viewId: view?.id, isMissing: !!noteId && isFetched && !view, error, refetch }
}
