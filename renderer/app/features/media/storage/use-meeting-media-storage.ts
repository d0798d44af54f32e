import { useMutation, useQueryClient } from '@tanstack/react-query'
import type { DeletedRecordings } from '#shared/media/meeting-recording.ts'
import {
  MEETING_MEDIA_STORAGE_QUERY_KEY,
  MEETINGS_WITH_LOCAL_VIDEO_QUERY_KEY,
  storageUsageQuery,
  useLocalVideoQuery
} from './local-video-queries.ts'

/** The main process refuses a longer list whole. */
const MAX_DELETE_SESSIONS = 200

/** The room that the user's videos take on this device, and the way to delete some. */
export function useMeetingMediaStorage() {
  const queryClient = useQueryClient()
  const { available, query } = useLocalVideoQuery(storageUsageQuery)
  const deleteRecordings = useMutation({
    mutationFn: deleteInGroups,
    onSettled: () =>
      Promise.all(
        [MEETING_MEDIA_STORAGE_QUERY_KEY, MEETINGS_WITH_LOCAL_VIDEO_QUERY_KEY].map((queryKey) =>
          queryClient.invalidateQueries({ queryKey })
        )
      )
  })
  return { available, usage: available ? query.data : undefined, isLoading: query.isLoading, error: query.error, deleteRecordings }
}

async function deleteInGroups(sessionIds: string[]): Promise<DeletedRecordings> {
  const all: DeletedRecordings = { deletedSessionIds: [], freedBytes: 0, failedSessionIds: [] }
  for (let first = 0; first < sessionIds.length; first += MAX_DELETE_SESSIONS) {
    const group = await window.desktopBridge.meetingMediaPoc.deleteRecordings(sessionIds.slice(first, first + MAX_DELETE_SESSIONS))
    all.deletedSessionIds.push(...group.deletedSessionIds)
    all.failedSessionIds.push(...group.failedSessionIds)
    all.freedBytes += group.freedBytes
  }
  return all
}
