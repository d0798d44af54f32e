import type { RecordingResumption } from '#shared/recording/recording-events.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import type { KeytermResolution } from '../keyterms/keyterm-resolution.ts'
import { recordingInTheWay, useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'
import { startAdhocRecording } from './start-flows.ts'
import { beginPress } from './presses.ts'

interface Resumption extends RecordingResumption {
  userId: string
  resolveKeyterms: (meetingId: string) => KeytermResolution
  makeMeetingOf: (noteId: string) => Promise<void>
  onResumed: () => void
}

/**
 * Does what the user's "Resume" does, when the main process finds that a recording can go on that broke off or did not start. If it
 * fails, the main process asks again, unless the recording is that of a note whose meeting only its user may ask for.
 */
export function resumeByItself(resumption: Resumption): void {
  if (recordingInTheWay()) return
  const { meetingId, meetingTitle, mode, isOver, sessionId, userId, resolveKeyterms, makeMeetingOf, onResumed } = resumption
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
      await makeMeetingOf(meetingId)
      if (isRecordingLive(useRecordingStore.getState())) onResumed()
    }
  })
}
