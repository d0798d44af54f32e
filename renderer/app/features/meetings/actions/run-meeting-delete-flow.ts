const STILL_STARTING = 'Recording is still starting. Please try again.'

/** "unknown": the backend was asked for it, and did not answer in time. */
export type Deletion = 'done' | 'unknown'

/** What the flow needs to know of one meeting, and to do with it. */
export interface MeetingDeleteOperations {
  /** The recording session that the backend holds open. */
  getActiveSessionId(): Promise<string | undefined>
  /** A recording has ended, and was never finalized. */
  hasUnfinishedRecording(): boolean
  isRecordingStarting(): boolean
  isNativeRecordingActive(): boolean
  /** Stops, saves and ends the recording; rejects unless every step succeeded. */
  finalizeRecording(activeSessionId: string | undefined): Promise<unknown>
  deleteMeeting(): Promise<Deletion>
}

/** Deletes a meeting once nothing records it any more. Whatever fails before that leaves the meeting where it is. */
export async function runMeetingDeleteFlow(operations: MeetingDeleteOperations): Promise<Deletion> {
  const { getActiveSessionId, hasUnfinishedRecording, isRecordingStarting, isNativeRecordingActive } = operations
  const sessionId = await getActiveSessionId()
  // A start can't be stopped yet, and would turn the microphone on for a meeting that is gone.
  if (isRecordingStarting() || (isNativeRecordingActive() && !sessionId)) throw new Error(STILL_STARTING)

  if (sessionId || hasUnfinishedRecording()) {
    await operations.finalizeRecording(sessionId)
    if ((await getActiveSessionId()) || isNativeRecordingActive()) throw new Error('A recording is still active. Please try again.')
    if (isRecordingStarting()) throw new Error(STILL_STARTING)
  }
  return await operations.deleteMeeting()
}
