import { apiClient } from '#packages/openapi-client/index.ts'
import type { MeetingEntry } from '#packages/openapi-client/operations/index.ts'

const NO_MEETINGS: MeetingEntry[] = []

/** The meetings whose recording session on a device is still open. */
export function useActiveMeetingsFromLocalSessions(): { meetings: MeetingEntry[] } {
  const { data } = apiClient.MeetingService.useGetActiveMeetingsFromLocalSessions({})
  return { meetings: data?.list_data ?? NO_MEETINGS }
}
