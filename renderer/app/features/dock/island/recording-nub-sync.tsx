import { useNavigate } from '@tanstack/react-router'
import { useEffect } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useDockStore } from '../../dock-state/dock-store.ts'

/** Opens the recording whose floating nub was pressed. */
export function RecordingNubSync() {
  const navigate = useNavigate()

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
