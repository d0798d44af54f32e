import type { MeetingRecord } from '../storage/object-records.ts'

/** The time that every page and answer says of a meeting, as the app's lists do: when it really began, else the planned one. */
export function startOfMeeting({ starts_at, started_at, created_at }: MeetingRecord): string {
  return new Date(started_at ?? starts_at ?? created_at).toISOString()
}
