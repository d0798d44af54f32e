import { useQuery, useQueryClient } from '@tanstack/react-query'
import type { LocalNoteDraftKey } from '#shared/notes/local-note-draft-record.ts'
import { DEFAULT_LOCAL_NOTE_TITLE } from './draft-title.ts'
import { unsentDraftsQuery } from './unsent-drafts.ts'

/** A note that only this device has. Its page is `meetingRouteIdForLocalDraft(draftId)`. */
export interface UnsyncedDraft extends LocalNoteDraftKey {
  meetingId: string | undefined
  title: string
  /** Its first words. */
  preview: string
  createdAt: number
}

/**
 * The user's notes that never joined a note at the backend, newest first, offline too. A meeting alone is not enough: one that came
 * after its page was left has none of the words, and may be in no list. Those with neither text nor title are left out.
 */
export function useUnsyncedDrafts(): UnsyncedDraft[] {
  const queryClient = useQueryClient()
  const { data } = useQuery({
    queryKey: ['note-drafts', 'unsynced'],
    gcTime: 0,
    async queryFn(): Promise<UnsyncedDraft[]> {
      const unsent = await queryClient.fetchQuery({ ...unsentDraftsQuery, staleTime: 0 })
      const records = unsent.filter(({ noteId }) => !noteId)
      if (records.length === 0) return []
      const { previewOf } = await import('./draft-preview.ts')
      return records
        .map(({ orgId, ownerId, draftId, meetingId, title, createdAt, yjsStateBase64 }) => {
          return { orgId, ownerId, draftId, meetingId, title, createdAt, preview: previewOf(yjsStateBase64) }
        })
        .filter(({ title, preview }) => preview !== '' || title !== DEFAULT_LOCAL_NOTE_TITLE)
        .toSorted((a, b) => b.createdAt - a.createdAt)
    }
  })
  return data ?? []
}
