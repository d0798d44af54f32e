import { useCurrentRouteMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { getLoadedLocalNoteDraftMeetingIdForRoute } from './draft-registry.ts'

/** Tells whether a meeting's page is open, be it at the address that it had as a new note. */
export function useIsMeetingOpen(): (meetingId: string | null) => boolean {
  const routeId = useCurrentRouteMeetingId()
  return (meetingId) => routeId !== null && (routeId === meetingId || getLoadedLocalNoteDraftMeetingIdForRoute(routeId) === meetingId)
}
