import { useCurrentRouteMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { getLoadedLocalNoteDraftMeetingIdForRoute } from './draft-registry.ts'

/** Tells whether a meeting's page is open. */
export function useIsMeetingOpen(): (meetingId: string | null) => boolean {
  const routeId = useCurrentRouteMeetingId()
  return (meetingId) => leadsToMeeting(routeId, meetingId)
}

/** Whether an address is a meeting's, be it the one that it had as a new note. */
export function leadsToMeeting(routeId: string | null, meetingId: string | null): boolean {
  return routeId !== null && (routeId === meetingId || getLoadedLocalNoteDraftMeetingIdForRoute(routeId) === meetingId)
}
