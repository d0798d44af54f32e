import { detach } from '../../../base/error-reporting/detach.ts'
import { type ActiveRecording, useActiveRecordingStore } from '../state/active-recording-store.ts'

interface AnnouncedStart {
  /** Or the route id of a note that still gets its meeting. */
  meetingId: string
  title: string | undefined
  action: NonNullable<ActiveRecording['startingAction']>
}

let latest: { meetingId: string } | undefined

/**
 * Has the main process keep what is said from now on for this meeting, or for the note that still gets one, while its recording is
 * being prepared. Answers with the way to end that where none comes of it; it does nothing once another start hears.
 */
export function hearAhead(meetingId: string): () => void {
  const start = (latest = { meetingId })
  const { recording } = window.desktopBridge
  detach(recording.hearAhead(meetingId), 'hear ahead of a recording')
  return () => {
    if (latest === start) detach(recording.hearAhead(null), 'forget what was heard')
  }
}

/** The user has pressed: that meeting counts as starting, and is heard. Answers with the end of that, which leaves a recording alone. */
export function announceStart({ meetingId, title, action }: AnnouncedStart): () => void {
  const stopHearing = hearAhead(meetingId)
  const start = latest
  const { setStarting, clearStarting } = useActiveRecordingStore.getState()
  setStarting({ meetingId, title, startedAt: Date.now(), action })
  return () => {
    // A new note's own page goes on with what the button has begun.
    if (latest !== start && latest?.meetingId === meetingId) return
    stopHearing()
    clearStarting(meetingId)
  }
}
