/*
 * Draws one past meeting as a compact row. The component works out what to show and hands it to
 * PastRow, which does the drawing. The picture and the line of names both come from the same
 * meeting and signed-in user, so a meeting without other named people still gets an avatar and the
 * label "Me". A canceled meeting is passed on as faded.
 */
import { TriangleAlert } from 'lucide-react'
import { memo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { PersonAvatar } from '#packages/ui/index.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { startOfMeeting } from '../../meeting-records/start-of-meeting.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { RowPrivacyMenu } from '../lists/row-privacy-menu.tsx'
import { getMeetingAttendeesLabel, getMeetingLeadPerson } from './meeting-people.ts'
import { PastRow } from './past-row.tsx'

interface CompactPastMeetingRowProps {
  meeting: MeetingEntry
  /** Marks a recording that was cut off. */
  needsAction?: boolean
  /**
   * The row is memoized on a shallow comparison of its props, so a parent that passes a new
   * function here on a render makes the row draw again.
   */
  onClick(meetingId: string): void
  onPrivacyUpdated(): void
}

/** A past meeting: who led it, who else was there, and when. */
export const CompactPastMeetingRow = memo(function CompactPastMeetingRow(props: CompactPastMeetingRowProps) {
  const { meeting, needsAction = false, onClick, onPrivacyUpdated } = props
  // An empty title is passed to titleOrFallback as null, the same as a missing one.
  const { id, title, meeting_status } = meeting.data
  const user = useCurrentUser()
  return (
    <PastRow
      id={id}
      picture={<PersonAvatar person={getMeetingLeadPerson(meeting, user)} size="md" />}
      title={titleOrFallback(title || null)}
      details={
        <>
          {getMeetingAttendeesLabel(meeting, user)}
          {needsAction && (
            <span className="ml-2 text-warning">
              <TriangleAlert aria-hidden className="mr-1 inline size-3" />
              {translate('desktop:home.interrupted', 'Interrupted — review')}
            </span>
          )}
        </>
      }
      time={startOfMeeting(meeting.data)}
      isFaded={meeting_status === 'canceled'}
      menu={<RowPrivacyMenu meeting={meeting} onUpdate={onPrivacyUpdated} />}
      onClick={() => onClick(id)}
    />
  )
})
