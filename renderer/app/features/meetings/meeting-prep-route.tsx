/** @unbuilt Only holds the place of the meeting page. */

import { Navigate, useParams } from '@tanstack/react-router'

/** Leads on to where a meeting is prepared. Until there is such a place, that is the meeting's page. */
export function MeetingPrepRoute() {
  const params = useParams({ from: '/_authenticated/meetings/$meetingId/prep' })
  return <Navigate to="/meetings/$meetingId" params={params} replace />
}
