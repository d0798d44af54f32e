import { useEffect } from 'react'
import { toast } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { runAdhocStopFlow } from '../../recording/ending/run-adhoc-stop-flow.ts'
import { RECORDING_NOTICE_ID, showWaitingStart } from '../../recording/interruption-notices.ts'
import { useRecordingReplacementStore, type PendingReplacement } from '../../recording/state/recording-replacement-store.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'

/** By then a button that seems to do nothing is pressed again. */
const PATIENCE_MS = 2000

/** The frame may be mounted anew while a request is being carried out. */
let inFlight: PendingReplacement | null = null

/** Carries out a start that has to wait for the running recording to be stopped. It asks nothing and draws nothing. */
export function RecordingReplacementDialog() {
  const pending = useRecordingReplacementStore((replacement) => replacement.pending)
  useEffect(() => {
    if (pending && !inFlight) detach(replaceRecording(pending), 'switch to another recording')
  }, [pending])
  return null
}

async function replaceRecording(request: PendingReplacement): Promise<void> {
  inFlight = request
  const { meetingId, sessionId, activationSequence, setRecordingEnded } = useRecordingStore.getState()
  const patience = setTimeout(showWaitingStart, PATIENCE_MS)
  const stopping = runAdhocStopFlow({ meetingId, sessionId, onStopped: () => setRecordingEnded(activationSequence) }).finally(() =>
    clearTimeout(patience)
  )
  // The microphone is free as soon as the main process has read the request to stop.
  const next = { meetingId: request.targetMeetingId ?? '', meetingTitle: request.targetTitle, mode: 'adhoc' } as const
  const { hearAhead, discard } = window.desktopBridge.recording
  detach(hearAhead(next), 'hear ahead of a recording')
  try {
    await stopping
    // A sign-out takes the request back.
    if (useRecordingReplacementStore.getState().pending !== request) return detach(discard(next.meetingId), 'forget what was heard')
    // A start tells the user of its own failure.
    await request.start().catch(() => undefined)
  } catch (error) {
    detach(discard(next.meetingId), 'forget what was heard')
    const description = error instanceof Error ? error.message : 'The active recording could not be switched.'
    toast({ id: RECORDING_NOTICE_ID, variant: 'destructive', title: 'Could not switch notes', description })
  } finally {
    inFlight = null
    useRecordingReplacementStore.getState().clear()
  }
}
