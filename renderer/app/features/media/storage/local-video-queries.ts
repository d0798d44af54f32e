/*
 * Holds the queries about the videos on this device and the ways to refresh them. An answer counts
 * as fresh for half a minute, so whatever changes the videos has to invalidate it:
 * `lookAtLocalVideosAgain` does so for both queries, and a mounted `useLocalVideoQuery` for its
 * own key when a media event comes in.
 */
import { queryOptions, useQuery, useQueryClient, type QueryKey, type UseQueryOptions } from '@tanstack/react-query'
import { queryClient } from '#packages/openapi-client/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useMeetingMediaEvents } from '../use-meeting-media-events.ts'
import { useMeetingMediaPocAvailability } from '../use-meeting-media-poc-availability.ts'

const STALE_AFTER_MS = 30_000

export const storageUsageQuery = queryOptions({
  queryKey: ['meeting-media-storage-usage'],
  queryFn: () => window.desktopBridge.meetingMediaPoc.getStorageUsage(),
  staleTime: STALE_AFTER_MS
})

export const meetingsWithLocalVideoQuery = queryOptions({
  queryKey: ['meeting-media-meetings-with-video'],
  queryFn: async () => new Set(await window.desktopBridge.meetingMediaPoc.listMeetingIdsWithVideo()),
  staleTime: STALE_AFTER_MS
})

export async function lookAtLocalVideosAgain(): Promise<void> {
  // Resolves once the queries in use have been fetched again; those without an observer are only
  // marked stale.
  await Promise.all([storageUsageQuery, meetingsWithLocalVideoQuery].map(({ queryKey }) => queryClient.invalidateQueries({ queryKey })))
}

/** Asks about the videos on this device while video is available, and again whenever one has ended or was exported. */
export function useLocalVideoQuery<Data, Key extends QueryKey>(options: UseQueryOptions<Data, Error, Data, Key>) {
  const available = useMeetingMediaPocAvailability()
  const queryClient = useQueryClient()
  // Availability comes after the spread, so it overrides any `enabled` in the options.
  const query = useQuery({ ...options, enabled: available })
  useMeetingMediaEvents(available, ({ type }) => {
    if (type !== 'stopping') detach(queryClient.invalidateQueries({ queryKey: options.queryKey }), 'look at the local videos again')
  })
  return { available, query }
}
