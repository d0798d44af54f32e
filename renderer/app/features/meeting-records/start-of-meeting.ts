import type { Meeting } from '#packages/openapi-client/operations/index.ts'

/** The time that every page says of a meeting, and by which the lists are sorted: the planned one, else when it really began. */
export function startOfMeeting({ starts_at, started_at }: Pick<Meeting, 'starts_at' | 'started_at'>): string | null {
  return starts_at ?? started_at ?? null
}
