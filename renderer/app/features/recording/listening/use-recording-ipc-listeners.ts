import { useRouter } from '@tanstack/react-router'
import { useLayoutEffect } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../../base/session/session-provider.tsx'
import { useResolveTranscriptionKeyterms } from '../keyterms/use-resolve-transcription-keyterms.ts'
import { clearLiveEntries } from '../live-entries/live-entry-cache.ts'
import { forgetPresses } from '../starting/presses.ts'
import { useActiveRecordingStore } from '../state/active-recording-store.ts'
import { useFinalizationStore } from '../state/finalization-store.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { RecordingListener } from './recording-listener.ts'

let lastUserId: string | undefined

/** Gives a new note of this user its meeting. Answers whether that was made, or may still be. */
export type MakeMeeting = (orgId: string, userId: string, noteId: string) => Promise<void>

/** Follows the recording that the main process runs, and saves what is said. */
export function useRecordingIpcListeners(makeMeeting: MakeMeeting): void {
  const { id: userId, organization_id: orgId } = useCurrentUser()
  const router = useRouter()
  const resolveKeyterms = useResolveTranscriptionKeyterms()

  useLayoutEffect(() => {
    if (lastUserId !== undefined && lastUserId !== userId) forgetRecordings()
    lastUserId = userId
    const openMeeting = (meetingId: string) =>
      detach(router.navigate({ to: '/meetings/$meetingId', params: { meetingId } }), 'open the meeting')
    const makeMeetingOf = (noteId: string) => makeMeeting(orgId, userId, noteId)
    const listener = new RecordingListener({ userId, openMeeting, resolveKeyterms, makeMeetingOf })
    return () => listener.stop()
  }, [makeMeeting, orgId, resolveKeyterms, router, userId])
}

/** Nothing that one user recorded is shown to the next. */
function forgetRecordings(): void {
  forgetPresses()
  useRecordingStore.getState().reset()
  useActiveRecordingStore.getState().reset()
  useRecordingReplacementStore.getState().clear()
  useFinalizationStore.setState({ finalizingMeetingIds: {} })
  clearLiveEntries()
}
