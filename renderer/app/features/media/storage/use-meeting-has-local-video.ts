import { meetingsWithLocalVideoQuery, useLocalVideoQuery } from './local-video-queries.ts'

export function useMeetingIdsWithLocalVideoQuery() {
  const { available, query } = useLocalVideoQuery(meetingsWithLocalVideoQuery)
  return { available, data: query.data, isError: query.isError }
}

/** Whether this device has a video of the meeting; undefined until that is known. */
export function useMeetingHasLocalVideo(meetingId: string | null | undefined): boolean | undefined {
  const { available, data, isError } = useMeetingIdsWithLocalVideoQuery()
  return available && meetingId && !isError ? data?.has(meetingId) : false
}
