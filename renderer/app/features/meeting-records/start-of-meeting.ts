import type { Meeting, MeetingEntry } from '#packages/openapi-client/operations/index.ts'

/** The time that the lists say of a meeting: when it really began, else the planned one. */
export function startOfMeeting({ starts_at, started_at }: Pick<Meeting, 'starts_at' | 'started_at'>): string | null {
  return started_at ?? starts_at ?? null
}

export function latestFirst(meetings: MeetingEntry[]): MeetingEntry[] {
  const timeOf = ({ data }: MeetingEntry) => Date.parse(startOfMeeting(data) ?? '') || 0
  return meetings.toSorted((one, other) => timeOf(other) - timeOf(one))
}
