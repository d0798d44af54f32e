import { queryOptions, useQuery, useQueryClient, type QueryKey, type UseQueryOptions } from '@tanstack/react-query'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useMeetingMediaEvents } from '../use-meeting-media-events.ts'
import { useMeetingMediaPocAvailability } from '../use-meeting-media-poc-availability.ts'

export const MEETING_MEDIA_STORAGE_QUERY_KEY = ['meeting-media-storage-usage']
export const MEETINGS_WITH_LOCAL_VIDEO_QUERY_KEY = ['meeting-media-meetings-with-video']

const STALE_AFTER_MS = 30_000

export const storageUsageQuery = queryOptions({
  queryKey: MEETING_MEDIA_STORAGE_QUERY_KEY,
  queryFn: () => window.desktopBridge.meetingMediaPoc.getStorageUsage(),
  staleTime: STALE_AFTER_MS
})

export const meetingsWithLocalVideoQuery = queryOptions({
  queryKey: MEETINGS_WITH_LOCAL_VIDEO_QUERY_KEY,
  queryFn: async () => new Set(await window.desktopBridge.meetingMediaPoc.listMeetingIdsWithVideo()),
  staleTime: STALE_AFTER_MS
})

/** Asks about the videos on this device while video is available, and again whenever one has ended or was exported. */
export function useLocalVideoQuery<Data, Key extends QueryKey>(options: UseQueryOptions<Data, Error, Data, Key>) {
  const available = useMeetingMediaPocAvailability()
  const queryClient = useQueryClient()
  const query = useQuery({ ...options, enabled: available })
  useMeetingMediaEvents(available, ({ type }) => {
    if (type !== 'stopping') detach(queryClient.invalidateQueries({ queryKey: options.queryKey }), 'look at the local videos again')
  })
  return { available, query }
}
