import { useEffect } from 'react'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { isRecordingLive, useRecordingStore } from '../../recording/state/recording-store.ts'
import { isBeingStopped } from '../../recording/state/recording-work-store.ts'

/** Keeps what the user sees as being recorded in step with what the main process records. */
export function useRecordingStoreAdapter(): void {
  useEffect(() => {
    syncActiveRecordingFromRecordingStore()
    return useRecordingStore.subscribe(syncActiveRecordingFromRecordingStore)
  }, [])
}

export function syncActiveRecordingFromRecordingStore(): void {
  const recording = useRecordingStore.getState()
  const active = useActiveRecordingStore.getState()
  const { meetingId, meetingTitle: title, startedAt } = recording
  const isStarting = active.status === 'starting'
  if (!meetingId || !isRecordingLive(recording) || (isStarting && isBeingStopped(meetingId))) {
    // A start that is under way is ended by whoever began it.
    if (!isStarting) active.clearRecording()
  } else if (active.status !== 'recording' || active.meetingId !== meetingId) {
    active.setRecording({ meetingId, title, startedAt: startedAt ?? Date.now() })
  } else if (active.title !== title) {
    active.updateTitle(title ?? '')
  }
}
