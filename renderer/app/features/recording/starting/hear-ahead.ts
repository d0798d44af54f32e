import { detach } from '../../../base/error-reporting/detach.ts'

let latest: object | undefined

/**
 * Has the main process keep what is said from now on for this meeting, or for the note that still gets one, while its recording is
 * being prepared. Answers with the way to end that where none comes of it; it does nothing once another start hears.
 */
export function hearAhead(meetingId: string): () => void {
  const start = (latest = {})
  const { recording } = window.desktopBridge
  detach(recording.hearAhead(meetingId), 'hear ahead of a recording')
  return () => {
    if (latest === start) detach(recording.hearAhead(null), 'forget what was heard')
  }
}
