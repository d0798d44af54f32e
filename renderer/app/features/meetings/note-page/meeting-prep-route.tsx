/*
 * Turns the prep address of a meeting into a redirect to its note. The note is looked up first;
 * only when a fresh answer holds none is the meeting loaded and a note created from it. Whichever
 * of the lookup and the creation yields an id triggers the navigation. A failed creation leads to
 * the events, while a failed lookup stays here and offers another try.
 */
import { Navigate, useParams } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { allOf, fieldFilter, standardObject } from '#packages/list-filter/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import { OfflineErrorState, Skeleton } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isNetworkError } from '../../../base/session/is-network-error.ts'
import { PageNotice } from '../page/page-notice.tsx'
import { noteForMeeting } from './note-for-meeting.ts'

/**
 * noteForMeeting reads the accounts and pipelines from the meeting's related records, so they have
 * to be asked for here.
 */
const ASSOCIATION_FIELDS = ['dca__meeting__to__account', 'dca__meeting__to__pipeline'].map((relationship_id) => ({
  relationship_id,
  field: { path: ['id'] }
}))

export function MeetingPrepRoute() {
  const { meetingId } = useParams({ from: '/_authenticated/meetings/$meetingId/prep' })
  // The key remounts the handler for another meeting. Otherwise hasAskedForNote would still be
  // set, and that meeting would get no note.
  return <MeetingPrepRedirectHandler key={meetingId} meetingId={meetingId} />
}

/** Leads on to the page of a meeting's note, which is made first where there is none. */
function MeetingPrepRedirectHandler({ meetingId }: { meetingId: string }) {
  const filter = allOf(fieldFilter('meeting_ids', 'CONTAINS', meetingId), fieldFilter('deleted_at', 'BLANK'))
  const notes = apiClient.NoteService.useListNotes({
    requestOptions: {
      body: {
        use_corvath_db: true,
        filter_spec: { primary_object_identifier: standardObject('note'), filter },
        cursor: { page_size: 1, page_index: 1 }
      }
    }
  })
  // Neither a failure nor what an earlier visit was told means that there is no note now.
  const hasNoNote = notes.isSuccess && notes.isFetchedAfterMount && notes.data.list_data.length === 0
  const meetings = apiClient.MeetingService.useListMeetingsV2({
    requestOptions: { body: { use_corvath_db: true, record_id: meetingId, ordered_object_fields: ASSOCIATION_FIELDS } },
    queryOptions: { enabled: hasNoNote }
  })
  // A disabled query can still hand out cached data, so the condition is repeated here.
  const meeting = hasNoNote ? meetings.data?.list_data[0] : undefined

  const creation = apiClient.NoteService.useCreateNote({
    mutationOptions: { onError: (error) => console.error('[MeetingPrepRedirectHandler] Note creation failed:', error) }
  })
  const { mutate: createNote } = creation
  // A ref outlasts the second effect run of strict mode and a refetch that brings a new meeting
  // object; either would otherwise create a second note.
  const hasAskedForNote = useRef(false)
  useEffect(() => {
    if (!meeting || hasAskedForNote.current) return
    hasAskedForNote.current = true
    createNote({ body: noteForMeeting(meeting) })
  }, [meeting, createNote])

  // A cached note is good enough to go to at once; only its absence needs a fresh answer.
  const noteId = notes.data?.list_data[0]?.data.id ?? creation.data?.id
  // Replacing keeps this address out of the history, where going back to it would redirect forward
  // again.
  if (noteId) return <Navigate to="/notes/$noteId" params={{ noteId }} search={{ tab: 'pre-meeting-prep' }} replace />
  if (creation.isError) return <Navigate to="/events" replace />

  // A query that is fetching again does not count as failed, so the skeleton returns during a
  // retry.
  const failed = [notes, meetings].find(({ error, isFetching }) => error && !isFetching)
  if (!failed) return <RedirectSkeleton />
  const retry = () => detach(failed.refetch(), 'look for the note of a meeting')
  if (isNetworkError(failed.error)) return <OfflineErrorState onRetry={retry} />
  return (
    <PageNotice
      className="h-full"
      heading={translate('desktop:notePage.prepNotOpened', 'Couldn’t open the meeting prep')}
      onAction={retry}
    />
  )
}

function RedirectSkeleton() {
  return (
    <div role="status" aria-busy className="mx-auto max-w-[50vw] space-y-3 py-12">
      <Skeleton className="mb-6 h-8 w-[250px]" />
      {[100, 90, 80, 70].map((percent) => (
        <Skeleton key={percent} className="h-4" style={{ width: `${percent}%` }} />
      ))}
    </div>
  )
}
