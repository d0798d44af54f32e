/*
 * Connects the reporter to the recording store: each change of the store notes the session and
 * switches the heartbeats on or off.
 */
import { isNativeCaptureActive } from '../state/native-capture.ts'
import { useRecordingStore, type RecordingStoreState } from '../state/recording-store.ts'
import { createLiveInsightAgentCapture } from './create-live-insight-agent-capture.ts'
import { recordingFinalSequence } from './final-sequence.ts'

/** The page's one reporter. It follows the recording by itself; the live insights give it its sender. */
export const liveInsightAgentCapture = createLiveInsightAgentCapture({
  lastSeq: (sessionId) => recordingFinalSequence().lastSeq(sessionId)
})

function followCapture(recording: RecordingStoreState): void {
  const { meetingId, sessionId } = recording
  // Noted even when capture is not active, so that the meeting can still be finished.
  if (meetingId && sessionId) liveInsightAgentCapture.noteSession(meetingId, sessionId)
  liveInsightAgentCapture.setCapturing(meetingId && sessionId && isNativeCaptureActive(recording) ? { meetingId, sessionId } : null)
}

// Called once by hand for a recording that is already there; the subscription brings only later
// changes.
followCapture(useRecordingStore.getState())
useRecordingStore.subscribe(followCapture)
