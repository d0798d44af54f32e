/** @unbuilt Only holds the place of the meeting page. */

import { useParams } from '@tanstack/react-router'
import dayjs from 'dayjs'
import { useEffect } from 'react'
import { fieldFilter, standardObject } from '#packages/list-filter/index.ts'
import { apiClient } from '#packages/openapi-client/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { translate } from '#packages/i18n/index.ts'
import { PageContainer } from '#packages/ui/index.ts'
import { useRecentlyViewedMeetingsStore } from '../meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { getMeetingSourceDetails } from '../meeting-records/meeting-source.ts'

/** The page of a meeting. */
export function MeetingDetailRoute() {
  const { meetingId } = useParams({ from: '/_authenticated/meetings/$meetingId' })
  // The meeting is fetched through the list endpoint, with a filter on its id, so the answer is a
  // list even for one meeting.
  const { data, isLoading } = apiClient.MeetingService.useListMeetingsV2({
    requestOptions: {
      body: {
        use_corvath_db: true,
        record_id: meetingId,
        filter_spec: { primary_object_identifier: standardObject('meeting'), filter: fieldFilter('id', 'EQ', meetingId) }
      }
    }
  })
  // Undefined while the answer is pending and also when the list is empty. In both cases the
  // heading falls to the "could not be found" text.
  const meeting = data?.list_data[0]
  // Called with undefined as well, since a hook may not be called conditionally.
  useRememberMeeting(meeting)

  // The actual start goes before the planned one. With neither, the line with the date is left
  // out.
  const start = meeting?.data.started_at ?? meeting?.data.starts_at
  return (
    <PageContainer showHeader={false} isLoading={isLoading}>
      <div className="mx-auto max-w-3xl px-4 py-6">
        <h1 className="text-x-large font-medium">
          {meeting ? titleOf(meeting) : translate('desktop:meetings.notFound', 'This meeting could not be found.')}
        </h1>
        {start && <p className="mt-1 text-table-cell text-secondary">{dayjs(start).format('dddd, MMMM D, h:mm A')}</p>}
        {meeting?.data.description && <p className="mt-4 text-small">{meeting.data.description}</p>}
      </div>
    </PageContainer>
  )
}

/**
 * An empty title gets the fallback just as a missing one does. The heading and the sidebar entry
 * both use this, so they agree.
 */
function titleOf({ data }: MeetingEntry): string {
  return data.title || translate('desktop:meetings.untitled', 'Untitled meeting')
}

/** Lists the meeting in the sidebar. */
function useRememberMeeting(meeting: MeetingEntry | undefined): void {
  // Selects the action alone, so other changes in the store do not render the page again.
  const addMeeting = useRecentlyViewedMeetingsStore((store) => store.addMeeting)
  // Writing to the store belongs after rendering, not in it. A new meeting object runs this again,
  // which passes a changed title on to the sidebar.
  useEffect(() => {
    if (meeting) addMeeting({ id: meeting.data.id, title: titleOf(meeting), source: getMeetingSourceDetails(meeting).source })
  }, [meeting, addMeeting])
}
