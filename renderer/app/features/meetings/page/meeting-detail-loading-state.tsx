/*
 * Draws the meeting page's frame with placeholders for the title, the controls and the note.
 */
import { translate } from '#packages/i18n/index.ts'
import { Skeleton } from '#packages/ui/index.ts'
import { NoteAhead } from '../../notes/editing/note-ahead.tsx'
import { NoteContentSkeleton } from '../../notes/note-content-skeleton.tsx'
import { MeetingTabContent } from '../tabs/meeting-tab-content.tsx'
import { MeetingDetailShell } from './meeting-detail-shell.tsx'

/** A meeting's page before anything is known of the meeting. */
export function MeetingDetailLoadingState({ meetingId }: { meetingId: string }) {
  // The meeting's id is all that is known here, and it goes to `NoteAhead` so that words typed for
  // this meeting can show while it loads.
  return (
    <MeetingDetailShell title={<Skeleton className="h-8 w-2/3" />} controls={<HeaderControlsSkeleton />}>
      <MeetingTabContent>
        <NoteAhead noteOf={meetingId}>
          <NoteContentSkeleton label={translate('desktop:meeting.loading', 'Loading meeting')} />
        </NoteAhead>
      </MeetingTabContent>
    </MeetingDetailShell>
  )
}

export function HeaderControlsSkeleton() {
  // A placeholder has no text, so the role and label tell screen readers what is loading.
  return (
    <Skeleton
      role="status"
      aria-busy
      aria-label={translate('desktop:meeting.loadingControls', 'Loading meeting controls')}
      className="h-8 w-72"
    />
  )
}
