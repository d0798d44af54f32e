import { useMemo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useActiveMeetingsFromLocalSessions } from '../../meeting-records/use-active-meetings-from-local-sessions.ts'
import { useOwnRecordingsStore } from '../../recording/state/own-recordings-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { RECORDED_MEETING_FILTERS } from '../lists/recorded-meetings.ts'
import { MeetingViewToggle } from './meeting-view-toggle.tsx'
import { PastMeetings } from './past-meetings.tsx'
import { useMeetingViewToggle } from './use-meeting-view-toggle.ts'

/** The lower half of the home page. */
export function PastMeetingsSection({ stableRenderMarkStartedAt }: { stableRenderMarkStartedAt: number }) {
  const { viewType, setViewType, filters } = useMeetingViewToggle()
  const recordedId = useRecordingStore(({ meetingId }) => meetingId)
  const unfinished = useUnfinishedMeetings(recordedId)
  const brokenOffIds = useBrokenOffIds(recordedId)
  return (
    <section aria-labelledby="past-meetings-title" className="flex flex-col gap-3">
      <PastMeetings
        title={translate('desktop:home.past.title', 'Past meetings')}
        scopeControl={<MeetingViewToggle value={viewType} onChange={setViewType} />}
        compact
        additionalANDFilters={RECORDED_MEETING_FILTERS}
        userFilters={filters}
        additionalMeetings={unfinished}
        meetingsNeedingActionIds={brokenOffIds}
        stableRenderMarkStartedAt={stableRenderMarkStartedAt}
      />
    </section>
  )
}

/** The meetings whose recording on a device was never ended, but for the one that is being recorded here. */
function useUnfinishedMeetings(recordedId: string | null): MeetingEntry[] {
  const { meetings } = useActiveMeetingsFromLocalSessions()
  return useMemo(() => meetings.filter(({ data }) => data.id !== recordedId), [meetings, recordedId])
}

/** The meetings whose recording here a quit or a crash has cut off. Their sessions are ended once the last words are saved. */
function useBrokenOffIds(recordedId: string | null): ReadonlySet<string> {
  const { id: currentUserId } = useCurrentUser()
  const recordings = useOwnRecordingsStore(({ byMeetingId }) => byMeetingId)
  return useMemo(() => {
    const brokenOff = Object.entries(recordings).filter(([, { userId, hasEnded }]) => userId === currentUserId && !hasEnded)
    return new Set(brokenOff.map(([meetingId]) => meetingId).filter((meetingId) => meetingId !== recordedId))
  }, [recordings, currentUserId, recordedId])
}
