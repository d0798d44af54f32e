import { useEffectEvent, useLayoutEffect } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useCreateAdhocMeeting } from './use-create-adhoc-meeting.ts'

/** Begins the new notes that are asked for outside the window: in the tray, a menu or on the nub. */
export function useNoteRequests(): void {
  const { createAndNavigate } = useCreateAdhocMeeting()
  const createNote = useEffectEvent(() => detach(createAndNavigate(), 'start a new note'))
  useLayoutEffect(() => window.desktopBridge.menuBar.onStartTranscription(() => createNote()), [])
  useLayoutEffect(() => window.desktopBridge.recording.onNubCreateNote(() => createNote()), [])
}
