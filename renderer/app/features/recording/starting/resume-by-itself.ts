import type { RecordingResumption } from '#shared/recording/recording-events.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import type { KeytermResolution } from '../keyterms/keyterm-resolution.ts'
import { recordingInTheWay, useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { startAdhocRecording } from './start-flows.ts'

interface Resumption extends RecordingResumption {
  userId: string
  resolveKeyterms: (meetingId: string) => KeytermResolution
  onResumed: () => void
}

/**
 * Does what the user's "Resume" does, when the main process finds that an interrupted recording can go on. If it fails, the main
 * process asks again.
 */
export function resumeByItself({ meetingId, meetingTitle, mode, userId, resolveKeyterms, onResumed }: Resumption): void {
  if (recordingInTheWay()) return
  const title = meetingTitle ?? undefined
  useRecordingReplacementStore.getState().requestStart({
    targetMeetingId: meetingId,
    targetTitle: titleOrFallback(title),
    async start() {
      const start = { meetingId, userId, title, keyterms: resolveKeyterms(meetingId) }
      if (await startAdhocRecording(start, mode, { isUnasked: true })) onResumed()
    }
  })
}
