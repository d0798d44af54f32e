import { useEffect } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import { endLiveState } from '../../recording/ending/end-live-state.ts'
import { runAdhocStopFlow } from '../../recording/ending/run-adhoc-stop-flow.ts'
import { RECORDING_NOTICE_ID } from '../../recording/interruption-notices.ts'
import { discardRecording, hearAhead } from '../../recording/starting/presses.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { type PendingReplacement, useRecordingReplacementStore } from '../../recording/state/recording-replacement-store.ts'
import { heldRecordingOf, isRecordingLive, useRecordingStore } from '../../recording/state/recording-store.ts'
import { until } from '../../recording/state/until.ts'
import { tellFailure } from '../../recording/tell-failure.ts'

/** Carries out a start that has to wait for the running recording to be stopped. It asks nothing and draws nothing. */
export function RecordingReplacementDialog() {
  const pending = useRecordingReplacementStore((replacement) => replacement.pending)
  useEffect(() => {
    if (pending) detach(replaceRecording(pending), 'switch to another recording')
  }, [pending])
  return null
}

async function replaceRecording(request: PendingReplacement): Promise<void> {
  const { activeMeetingId: meetingId, targetMeetingId, targetTitle, mode } = request
  const held = heldRecordingOf(meetingId)
  const stopping =
    meetingId !== null && meetingId === targetMeetingId
      ? // The recording is being stopped already, and a second Stop would take back this start.
        until(useRecordingStore, (recording) => !isRecordingLive(recording))
      : runAdhocStopFlow({
          meetingId,
          sessionId: held?.sessionId ?? null,
          onStopped: () => held && endLiveState(held.activationSequence)
        })
  // The microphone is free as soon as the main process has read the request to stop. A new note opens at once, and is heard from there.
  if (targetMeetingId === null) start(request)
  else {
    detach(hearAhead({ meetingId: targetMeetingId, meetingTitle: targetTitle, mode }), 'hear ahead of a recording')
    useActiveRecordingStore
      .getState()
      .setStarting({ meetingId: targetMeetingId, title: targetTitle, startedAt: Date.now(), action: 'start' })
  }
  try {
    await stopping
    const running = useRecordingStore.getState()
    // An earlier start may have come to record just when this one was pressed.
    if (isPending(request) && isRecordingLive(running) && ![meetingId, targetMeetingId].includes(running.meetingId))
      useRecordingReplacementStore.setState({ pending: { ...request, activeMeetingId: running.meetingId } })
    else start(request)
  } catch (error) {
    if (targetMeetingId && isPending(request)) discardRecording(targetMeetingId)
    tellFailure('Could not switch notes', error, 'The active recording could not be switched.', { id: RECORDING_NOTICE_ID })
    if (isPending(request)) useRecordingReplacementStore.getState().clear()
  }
}

/** Unless a Stop, a sign-out or a later request has taken it back. A start tells the user of its own failure. */
function start(request: PendingReplacement): void {
  if (!isPending(request)) return
  request.start().catch(() => undefined)
  useRecordingReplacementStore.getState().clear()
}

function isPending(request: PendingReplacement): boolean {
  return useRecordingReplacementStore.getState().pending === request
}
