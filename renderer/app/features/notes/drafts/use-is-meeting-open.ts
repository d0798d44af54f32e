import { useCurrentRouteMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { getLoadedLocalNoteDraftMeetingIdForRoute } from './draft-registry.ts'

/** Whether the meeting's page is open, be it at the address that it had as a new note. */
export function useIsMeetingOpen(meetingId: string | null): boolean {
  const routeId = useCurrentRouteMeetingId()
  return routeId !== null && (routeId === meetingId || getLoadedLocalNoteDraftMeetingIdForRoute(routeId) === meetingId)
}
