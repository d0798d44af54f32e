import type { RecordingResumption } from '#shared/recording/recording-events.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import type { KeytermResolution } from '../keyterms/keyterm-resolution.ts'
import { stopNativeRecording } from '../native-recording.ts'
import { isWaitingToRecord } from '../state/native-capture.ts'
import { recordingInTheWay, useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'
import { startAdhocRecording } from './start-flows.ts'
import { beginPress } from './presses.ts'

interface Resumption extends RecordingResumption {
  userId: string
  resolveKeyterms: (meetingId: string) => KeytermResolution
  /** Answers whether this new note's meeting was made, or may still be. */
  makeMeetingOf: (noteId: string) => Promise<boolean>
  onResumed: () => void
  /** What was said waits until its user starts a meeting for it. */
  onGivenUp: () => void
}

/**
 * Does what the user's "Resume" does, when the main process finds that a recording can go on that broke off or did not start. If it
 * fails, the main process asks again, unless the recording is that of a note which has no meeting yet and no way to one.
 */
export function resumeByItself(resumption: Resumption): void {
  if (recordingInTheWay()) return
  const { meetingId, meetingTitle, mode, isOver, sessionId, userId, resolveKeyterms, makeMeetingOf, onResumed, onGivenUp } = resumption
  const title = meetingTitle ?? undefined
  useRecordingReplacementStore.getState().requestStart({
    targetMeetingId: meetingId,
    targetTitle: titleOrFallback(title),
    mode,
    async start() {
      if (isLookupableMeetingId(meetingId)) {
        const start = { meetingId, userId, title, keyterms: resolveKeyterms(meetingId) }
        if (await startAdhocRecording(start, mode, { isUnasked: true, isOver, sessionId })) onResumed()
        return
      }
      if (!isOver) beginPress({ meetingId, meetingTitle, mode, action: 'start', isUnasked: true })
      if (await makeMeetingOf(meetingId)) {
        if (isRecordingLive(useRecordingStore.getState())) onResumed()
        return
      }
      if (!isOver) await stopNativeRecording(meetingId)
      if (isWaitingToRecord(meetingId)) onGivenUp()
    }
  })
}
