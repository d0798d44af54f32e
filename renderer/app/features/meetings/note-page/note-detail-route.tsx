/*
 * Loads one note together with its linked records and shows its title, its badges and the
 * preparation of its meeting. The fetched note supplies the meeting id for usePreMeetingPrep,
 * whose result is handed to the tab. A network failure offers a retry in place; any other failure,
 * or an answer without a note, leads to the notice that points to the events.
 */
import { useNavigate, useParams } from '@tanstack/react-router'
import { translate } from '#packages/i18n/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import { OfflineErrorState, PageContainer } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isNetworkError } from '../../../base/session/is-network-error.ts'
import { MEETING_TITLE_CLASS_NAME } from '../page/meeting-detail-shell.tsx'
import { PageNotice } from '../page/page-notice.tsx'
import { usePreMeetingPrep } from '../prep/use-pre-meeting-prep.ts'
import { NOTE_ASSOCIATION_TYPES, NoteAssociationBadges } from './note-association-badges.tsx'
import { PreMeetingPrepTab } from './pre-meeting-prep-tab.tsx'

/**
 * For 'account' this asks for the path account_ids and the relationship note__to__account, which
 * is the key that NoteAssociationBadges looks up.
 */
const NOTE_RELATIONSHIP_FIELDS = NOTE_ASSOCIATION_TYPES.map((type) => ({
  path: [`${type}_ids`],
  fetch_relationship_ids: [`note__to__${type}`]
}))

export function NoteDetailRoute() {
  const { noteId } = useParams({ from: '/_authenticated/notes/$noteId' })
  // Another note gets a fresh page, with no state carried over from the one before.
  return <NoteDetailPage key={noteId} noteId={noteId} />
}

/** A note by itself: what it is about, and the preparation of its meeting. */
function NoteDetailPage({ noteId }: { noteId: string }) {
  const { note, isLoading, error, refetch } = useNoteData(noteId)
  // Only the first meeting of a note is prepared for. Until the note has arrived there is no
  // meeting id, and isActive is false.
  const prep = usePreMeetingPrep({ meetingId: note?.data.meeting_ids?.[0], isActive: note !== undefined })

  // The error of the last attempt can remain while a retry runs, so both checks wait until
  // fetching has ended.
  if (!isLoading && isNetworkError(error)) return <OfflineErrorState onRetry={() => detach(refetch(), 'load the note')} />
  if (!isLoading && (error || !note)) return <NotFoundState />

  const title = note?.data.title || translate('desktop:notePage.untitled', 'Untitled Note')
  const breadcrumbs = [
    { key: 'events', label: translate('desktop:notePage.home', 'Home'), url: '/events' },
    { key: 'note', label: title, isLoading }
  ]
  return (
    <PageContainer isLoading={isLoading} breadcrumbs={breadcrumbs}>
      <div className="mx-auto max-w-3xl space-y-6 px-4 pt-6 pb-32">
        <header className="space-y-3">
          <h1 className={MEETING_TITLE_CLASS_NAME}>{title}</h1>
          {note && <NoteAssociationBadges note={note} />}
        </header>
        <PreMeetingPrepTab noteId={noteId} preMeetingPrep={prep.preMeetingPrep} isLoading={prep.isLoading} />
      </div>
    </PageContainer>
  )
}

function useNoteData(noteId: string) {
  // The list is narrowed to one record, so a missing note comes back as an empty list and not as
  // an error. After a failure there are three more attempts half a second apart, so the error
  // shows only after the fourth.
  const { data, isFetching, error, refetch } = apiClient.NoteService.useListNotes({
    requestOptions: {
      body: {
        use_corvath_db: true,
        record_id: noteId,
        cursor: { page_index: 1, page_size: 1 },
        ordered_object_fields: NOTE_RELATIONSHIP_FIELDS
      }
    },
    queryOptions: { retry: 3, retryDelay: 500 }
  })
  // This is isFetching, so a refetch of a note already shown counts as loading too, not just the
  // first fetch.
  return { note: data?.list_data[0], isLoading: isFetching, error, refetch }
}

function NotFoundState() {
  const navigate = useNavigate()
  return (
    <PageNotice
      className="h-full"
      heading={translate('desktop:notePage.notFound', 'Note not found')}
      text={translate('desktop:notePage.notFoundDetail', "The note you're looking for doesn't exist or has been deleted.")}
      actionLabel={translate('desktop:notePage.goToEvents', 'Go to Events')}
      onAction={() => detach(navigate({ to: '/events' }), 'open the home page')}
    />
  )
}
