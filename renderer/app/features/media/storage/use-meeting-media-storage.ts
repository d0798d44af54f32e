import { useMutation } from '@tanstack/react-query'
import type { DeletedRecordings } from '#shared/media/meeting-recording.ts'
import { lookAtLocalVideosAgain, storageUsageQuery, useLocalVideoQuery } from './local-video-queries.ts'

/** The main process refuses a longer list whole. */
const MAX_DELETE_SESSIONS = 200

/** The room that the user's videos take on this device, and the way to delete some. */
export function useMeetingMediaStorage() {
  const { available, query } = useLocalVideoQuery(storageUsageQuery)
  const deleteRecordings = useMutation({
    mutationFn: deleteInGroups,
    onSettled: lookAtLocalVideosAgain
  })
  return { available, usage: available ? query.data : undefined, isLoading: query.isLoading, error: query.error, deleteRecordings }
}

/** Deletes what this device has filmed and heard of a meeting that the backend has deleted. */
export async function deleteRecordingsOfMeeting(meetingId: string): Promise<void> {
  await window.desktopBridge.meetingMediaPoc.deleteRecordingsOfMeeting(meetingId)
  await lookAtLocalVideosAgain()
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
