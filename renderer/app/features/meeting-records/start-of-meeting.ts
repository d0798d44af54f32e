import type { Meeting } from '#packages/openapi-client/operations/index.ts'

/** The time that every page says of a past meeting: when it really began, else the planned one. */
export function startOfMeeting({ starts_at, started_at }: Pick<Meeting, 'starts_at' | 'started_at'>): string | null {
  return started_at ?? starts_at ?? null
}
