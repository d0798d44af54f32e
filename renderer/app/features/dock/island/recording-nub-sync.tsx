import { useNavigate } from '@tanstack/react-router'
import { useEffect, useEffectEvent } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useDockStore } from '../../dock-state/dock-store.ts'
import { useCreateAdhocMeeting } from '../../recording/starting/use-create-adhoc-meeting.ts'

/** Does what the user chose on the floating recording nub. */
export function RecordingNubSync() {
  const navigate = useNavigate()
  const { createAndNavigate } = useCreateAdhocMeeting()
  const createNote = useEffectEvent(() => detach(createAndNavigate(), 'start a new note'))

  useEffect(() => window.desktopBridge.recording.onNubCreateNote(() => createNote()), [])

  useEffect(() => {
    async function openTranscript(meetingId: string): Promise<void> {
      await navigate({ to: '/meetings/$meetingId', params: { meetingId } })
      useDockStore.getState().setExpanded(meetingId, true)
    }
    return window.desktopBridge.recording.onNubOpenMeeting(({ meetingId }) => {
      if (meetingId) detach(openTranscript(meetingId), 'open the recording')
    })
  }, [navigate])

  return null
}
