import type { MeetingRecord } from '../storage/object-records.ts'

/** The time that every page and answer says of a meeting, as the app does: the planned one, else when it really began. */
export function startOfMeeting({ starts_at, started_at, created_at }: MeetingRecord): string {
  return new Date(starts_at ?? started_at ?? created_at).toISOString()
}
