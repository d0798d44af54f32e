type RecordingBridge = Pick<Window['desktopBridge']['recording'], 'stopRecording' | 'onError'>

/** Stops the meeting's recording, or rejects. The main process answers with success even when capture did not stop, and says so in an event. */
export async function stopRecordingForDeletion(recording: RecordingBridge, meetingId: string): Promise<void> {
  let hasFailed = false
  const unsubscribe = recording.onError(({ type }) => {
    if (type === 'recording-stop-failed') hasFailed = true
  })
  try {
    const { success } = await recording.stopRecording(meetingId)
    if (!success || hasFailed) throw new Error('Recording could not be stopped. Please try again.')
  } finally {
    unsubscribe()
  }
}
