/*
 * Picks what to show for a preparation: a placeholder, its progress, its failure, its text or an
 * empty state. Once it is completed, the note's views are requested as well, and the citations are
 * drawn from the view that findPrepView picks.
 */
import { apiClient } from '#packages/openapi-client/index.ts'
import type { PreMeetingPrep } from '#packages/openapi-client/operations/index.ts'
import { usePreMeetingPrepCitations } from '../citations/use-citations.ts'
import { findPrepView, isPrepUnderWay } from '../prep/use-pre-meeting-prep.ts'
import { PrepContent } from './prep-content.tsx'
import { EmptyState, FailedState, GeneratingState, PrepContentSkeleton } from './prep-states.tsx'

interface PreMeetingPrepTabProps {
  noteId: string
  preMeetingPrep: PreMeetingPrep | undefined
  isLoading: boolean
}

/** The preparation of a note's meeting, or what has become of it. */
export function PreMeetingPrepTab({ noteId, preMeetingPrep: prep, isLoading }: PreMeetingPrepTabProps) {
  const { data: noteViews } = apiClient.NoteService.useListNoteViews({
    // The preparation's document may come into being only as it is completed.
    requestOptions: { path: { note_id: noteId }, body: { render_content: false }, id: prep?.status },
    queryOptions: { enabled: noteId !== '' && prep?.status === 'COMPLETED' }
  })
  // The text does not wait for the views; it can be read before its sources are known.
  const { citations } = usePreMeetingPrepCitations(findPrepView(noteViews))

  if (isLoading) return <PrepContentSkeleton />
  if (isPrepUnderWay(prep)) return <GeneratingState />
  if (prep?.status === 'FAILED') return <FailedState errorMessage={prep.error_message} />
  // No preparation, a completed one without content and any status not handled above all end in
  // the empty state.
  return prep?.status === 'COMPLETED' && prep.content ? <PrepContent content={prep.content} citations={citations} /> : <EmptyState />
}
