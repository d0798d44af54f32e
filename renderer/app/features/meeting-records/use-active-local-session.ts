import { apiClient } from '#packages/openapi-client/index.ts'
import { isLookupableMeetingId } from './meeting-route-id.ts'

/** The meeting's recording on a device that has not ended yet. It may be a colleague's. */
export function useActiveLocalSession(meetingId: string | null | undefined) {
  return apiClient.MeetingService.useGetActiveLocalMeetingSession({
    requestOptions: { path: { meeting_id: meetingId ?? '' } },
    queryOptions: { enabled: isLookupableMeetingId(meetingId) }
  })
}
