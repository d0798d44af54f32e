import { LOCAL_NOTE_DRAFT_PREFIX } from '../../meeting-records/meeting-route-id.ts'

/** What stands for the meeting id in the address of a note that has no meeting yet. */
export function meetingRouteIdForLocalDraft(draftId: string): string {
  return LOCAL_NOTE_DRAFT_PREFIX + draftId
}

/** The draft that a route id names; none for the id of a real meeting. */
export function draftIdOfRoute(routeId: string): string | undefined {
  return routeId.startsWith(LOCAL_NOTE_DRAFT_PREFIX) ? routeId.slice(LOCAL_NOTE_DRAFT_PREFIX.length) : undefined
}
