import { useEffect } from 'react'
import { toast } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { runAdhocStopFlow } from '../../recording/ending/run-adhoc-stop-flow.ts'
import { RECORDING_NOTICE_ID, showWaitingStart } from '../../recording/interruption-notices.ts'
import { discardRecording } from '../../recording/starting/presses.ts'
import { useRecordingReplacementStore } from '../../recording/state/recording-replacement-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'

/** By then a button that seems to do nothing is pressed again. */
const PATIENCE_MS = 2000

/** The frame may be mounted anew while a recording is being stopped. */
let isStopping = false

/** Carries out a start that has to wait for the running recording to be stopped. It asks nothing and draws nothing. */
export function RecordingReplacementDialog() {
  const pending = useRecordingReplacementStore((replacement) => replacement.pending)
  useEffect(() => {
    if (!pending) return
    if (!isStopping) detach(replaceRecording(), 'switch to another recording')
    // The microphone is free as soon as the main process has read the request to stop.
    const { targetMeetingId, noteId = '', targetTitle: meetingTitle } = pending
    const next = { meetingId: targetMeetingId ?? noteId, meetingTitle, mode: 'adhoc' } as const
    detach(window.desktopBridge.recording.hearAhead(next), 'hear ahead of a recording')
  }, [pending])
  return null
}

/** Starts what is wanted when the running recording has ended, which can be another one by then. */
async function replaceRecording(): Promise<void> {
  isStopping = true
  const { meetingId, sessionId, activationSequence, setRecordingEnded } = useRecordingStore.getState()
  const patience = setTimeout(showWaitingStart, PATIENCE_MS)
  const takePending = () => {
    const { pending, clear } = useRecordingReplacementStore.getState()
    clear()
    return pending
  }
  try {
    await runAdhocStopFlow({ meetingId, sessionId, onStopped: () => setRecordingEnded(activationSequence) })
    // A start tells the user of its own failure.
    takePending()
      ?.start()
      .catch(() => undefined)
  } catch (error) {
    const { targetMeetingId, noteId } = takePending() ?? {}
    discardRecording(targetMeetingId ?? noteId ?? '')
    const description = error instanceof Error ? error.message : 'The active recording could not be switched.'
    toast({ id: RECORDING_NOTICE_ID, variant: 'destructive', title: 'Could not switch notes', description })
  } finally {
    clearTimeout(patience)
    isStopping = false
  }
}
