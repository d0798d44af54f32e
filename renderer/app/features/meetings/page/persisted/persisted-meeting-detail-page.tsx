/*
 * Chooses what stands on the page of a backend meeting: the loaded meeting, a failure with a
 * retry, a loading state, a notice that the meeting is being prepared, or "not found".
 * `usePersistedMeeting` supplies the record, the loading flag and the error, and the branches are
 * tried in that order, each relying on the earlier ones having been ruled out.
 */
import { useNavigate } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { OfflineErrorState } from '#packages/ui/index.ts'
import { detach } from '../../../../base/error-reporting/detach.ts'
import { isNetworkError } from '../../../../base/session/is-network-error.ts'
import { isRefusal } from '../../../meeting-records/use-meeting.ts'
import { NoteAhead } from '../../../notes/editing/note-ahead.tsx'
import { useWordsOnDevice } from '../../../notes/editing/words-on-device.ts'
import type { MeetingTab } from '../../meeting-search.ts'
import { useLastKnown } from '../../tabs/use-last-known.ts'
import { MeetingDetailLoadingState } from '../meeting-detail-loading-state.tsx'
import { MEETING_TITLE_CLASS_NAME, MeetingDetailShell } from '../meeting-detail-shell.tsx'
import { PageNotice } from '../page-notice.tsx'
import { LoadedMeetingPage } from './loaded-meeting-page.tsx'
import { usePersistedMeeting } from './use-persisted-meeting.ts'

interface PersistedMeetingDetailPageProps {
  meetingId: string
  /**
   * Also decides, when there is neither a record nor an error, between "preparing" and "not
   * found".
   */
  freshlyCreated: boolean
  processing: boolean
  initialTab: MeetingTab | undefined
}

/** The page of a meeting that the backend has, or why it cannot be shown. It serves one meeting: another gets a new page. */
export function PersistedMeetingDetailPage({ meetingId, freshlyCreated, processing, initialTab }: PersistedMeetingDetailPageProps) {
  const navigate = useNavigate()
  useWordsOnDevice(meetingId)
  const { record, isLoading, error, refetch, ...related } = usePersistedMeeting(meetingId, { freshlyCreated, processing })
  // After a network error, a retry sets `isLoading` and clears `error`; the remembered error then
  // keeps the offline notice up, with `isRetrying` true, instead of flashing the loading state.
  const lastError = useLastKnown(error)
  // Each further try begins without an error.
  const failure = isLoading ? lastError : error

  // Checked before the failure, so a record that is there outranks an error.
  if (record && !isLoading) return <LoadedMeetingPage {...related} record={record} refetch={refetch} initialTab={initialTab} />
  // A refusal is no failure to retry. It passes on to the loading state while a try is running,
  // and otherwise to "not found".
  if (failure && !isRefusal(failure)) {
    return (
      <AwaitedMeetingPage meetingId={meetingId} title={null}>
        {isNetworkError(failure) ? (
          <div data-leaves-keyboard>
            <OfflineErrorState isRetrying={isLoading} onRetry={refetch} />
          </div>
        ) : (
          <PageNotice heading={translate('desktop:meeting.loadFailed', 'Unable to load this meeting')} onAction={refetch} />
        )}
      </AwaitedMeetingPage>
    )
  }
  if (isLoading) return <MeetingDetailLoadingState meetingId={meetingId} />
  // An error that gets this far is a refusal, and it sends even a fresh meeting on to "not found".
  if (freshlyCreated && !error) {
    return (
      <AwaitedMeetingPage
        meetingId={meetingId}
        title={<h1 className={MEETING_TITLE_CLASS_NAME}>{translate('desktop:meeting.preparing', 'Preparing your meeting')}</h1>}
      >
        <PageNotice
          text={translate('desktop:meeting.preparingDetail', 'Your meeting was created, but its details aren’t available yet.')}
          onAction={refetch}
        />
      </AwaitedMeetingPage>
    )
  }
  return (
    <div className="mx-auto flex h-full w-full max-w-3xl flex-col overflow-y-auto px-8 *:my-auto">
      {/* What was typed for it is nowhere else. */}
      <NoteAhead noteOf={meetingId}>
        <PageNotice
          heading={translate('desktop:meeting.notFound', 'Meeting not found')}
          actionLabel={translate('desktop:meeting.backToHome', 'Back to home')}
          onAction={() => detach(navigate({ to: '/events' }), 'open the home page')}
        />
      </NoteAhead>
    </div>
  )
}

/** Says why a meeting has not come yet. Whoever writes for its note goes on. */
function AwaitedMeetingPage({ meetingId, title, children }: { meetingId: string; title: ReactNode; children: ReactNode }) {
  // The failure and the preparing notice both render this component in the same place, so React
  // keeps `NoteAhead` mounted when one replaces the other.
  return (
    <MeetingDetailShell title={title}>
      <NoteAhead noteOf={meetingId}>{children}</NoteAhead>
    </MeetingDetailShell>
  )
}
