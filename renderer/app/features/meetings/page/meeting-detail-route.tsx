import { useParams, useSearch } from '@tanstack/react-router'
import { useMeetingRouteDraft } from '../../notes/drafts/use-meeting-route-draft.ts'
import { LocalFirstMeetingPage } from './local-first/local-first-meeting-page.tsx'
import { RestoreFailedNotice } from './page-notice.tsx'
import { PersistedMeetingDetailPage } from './persisted/persisted-meeting-detail-page.tsx'

const ROUTE = '/_authenticated/meetings/$meetingId'

/**
 * The page of a meeting: that of its draft where the note began on this device, else the backend's. The keys decide what lives on.
 * A draft keeps its page when it gets its meeting's address, and no meeting inherits anything from the one before.
 */
export function MeetingDetailRoute() {
  const { meetingId } = useParams({ from: ROUTE })
  const { freshlyCreated, processing, tab, draft: localDraftId } = useSearch({ from: ROUTE })
  const local = useMeetingRouteDraft(meetingId, localDraftId)

  switch (local.state) {
    case 'found':
      return <LocalFirstMeetingPage key={local.draft.draftId} draft={local.draft} />
    case 'failed':
      return <RestoreFailedNotice className="h-full" onRetry={local.retry} />
    case 'restoring':
      return null
    case 'none':
      return (
        <PersistedMeetingDetailPage
          key={meetingId}
          meetingId={meetingId}
          freshlyCreated={freshlyCreated}
          processing={processing}
          initialTab={tab}
        />
      )
  }
}
