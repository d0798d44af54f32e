import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { startOfMeeting } from '../../meeting-records/start-of-meeting.ts'

/**
 * Puts further meetings among the loaded ones, and each where its time says: the backend goes by the planned one. Of a meeting that is in
 * both, the further one holds.
 */
export function mergeMeetings(loaded: MeetingEntry[], additional: MeetingEntry[]): MeetingEntry[] {
  const additionalIds = new Set(additional.map(({ data }) => data.id))
  return [...additional, ...loaded.filter(({ data }) => !additionalIds.has(data.id))].sort((one, other) => timeOf(other) - timeOf(one))
}

function timeOf({ data }: MeetingEntry): number {
  return Date.parse(startOfMeeting(data) ?? '') || 0
}
