import type { RecordingResumption } from '#shared/recording/recording-events.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import type { KeytermResolution } from '../keyterms/keyterm-resolution.ts'
import { stopNativeRecording } from '../native-recording.ts'
import { recordingInTheWay, useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { isRecordingLive, useRecordingStore } from '../state/recording-store.ts'
import { startAdhocRecording } from './start-flows.ts'
import { takeOwnWay } from './start-later.ts'

interface Resumption extends RecordingResumption {
  userId: string
  resolveKeyterms: (meetingId: string) => KeytermResolution
  onResumed: () => void
}

/**
 * Does what the user's "Resume" does, when the main process finds that a recording can go on that broke off or did not start. If it
 * fails, the main process asks again.
 */
export function resumeByItself({ meetingId, meetingTitle, mode, userId, resolveKeyterms, onResumed }: Resumption): void {
  if (recordingInTheWay()) return
  const title = meetingTitle ?? undefined
  useRecordingReplacementStore.getState().requestStart({
    targetMeetingId: meetingId,
    targetTitle: titleOrFallback(title),
    async start() {
      const ownWay = takeOwnWay(meetingId)
      if (ownWay) {
        await ownWay()
        if (isRecordingLive(useRecordingStore.getState())) onResumed()
        return
      }
      // What was to start it is gone with an earlier page.
      if (!isLookupableMeetingId(meetingId)) return await stopNativeRecording()
      const start = { meetingId, userId, title, keyterms: resolveKeyterms(meetingId) }
      if (await startAdhocRecording(start, mode, { isUnasked: true })) onResumed()
    }
  })
}
