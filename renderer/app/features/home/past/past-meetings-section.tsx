import { useMemo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { useActiveMeetingsFromLocalSessions } from '../../meeting-records/use-active-meetings-from-local-sessions.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { RECORDED_MEETING_FILTERS } from '../lists/recorded-meetings.ts'
import { MeetingViewToggle } from './meeting-view-toggle.tsx'
import { PastMeetings } from './past-meetings.tsx'
import { useMeetingViewToggle } from './use-meeting-view-toggle.ts'

/** The lower half of the home page. */
export function PastMeetingsSection({ stableRenderMarkStartedAt }: { stableRenderMarkStartedAt: number }) {
  const { viewType, setViewType, filters } = useMeetingViewToggle()
  const unfinished = useUnfinishedMeetings()
  return (
    <section aria-labelledby="past-meetings-title" className="flex flex-col gap-3">
      <PastMeetings
        title={translate('desktop:home.past.title', 'Past meetings')}
        scopeControl={<MeetingViewToggle value={viewType} onChange={setViewType} />}
        compact
        additionalANDFilters={RECORDED_MEETING_FILTERS}
        userFilters={filters}
        additionalMeetings={unfinished}
        stableRenderMarkStartedAt={stableRenderMarkStartedAt}
      />
    </section>
  )
}

/** The meetings whose recording on a device was never ended, but for the one that is being recorded here. */
function useUnfinishedMeetings(): MeetingEntry[] {
  const { meetings } = useActiveMeetingsFromLocalSessions()
  const recordedId = useRecordingStore(({ meetingId }) => meetingId)
  return useMemo(() => meetings.filter(({ data }) => data.id !== recordedId), [meetings, recordedId])
}
