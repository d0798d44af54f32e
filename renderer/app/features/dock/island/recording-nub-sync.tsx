import { useNavigate } from '@tanstack/react-router'
import { useEffect, useEffectEvent } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useDockStore } from '../../dock-state/dock-store.ts'
import { useIsMeetingOpen } from '../../notes/drafts/use-is-meeting-open.ts'
import { typeInto } from '../../notes/editing/type-ahead.ts'

/** Opens the recording whose floating nub was pressed. */
export function RecordingNubSync() {
  const navigate = useNavigate()
  const isOpen = useIsMeetingOpen()

  const openTranscript = useEffectEvent(async (meetingId: string) => {
    // Whoever has it open may be looking at its live insights, and an open search keeps the keyboard.
    const isInDialog = document.activeElement?.closest('[role="dialog"], [role="alertdialog"]')
    if (!isOpen(meetingId) && !isInDialog) typeInto(meetingId)
    await navigate({ to: '/meetings/$meetingId', params: { meetingId } })
    useDockStore.getState().setExpanded(meetingId, true)
  })

  useEffect(
    () =>
      window.desktopBridge.recording.onNubOpenMeeting(({ meetingId }) => {
        if (meetingId) detach(openTranscript(meetingId), 'open the recording')
      }),
    []
  )

  return null
}
