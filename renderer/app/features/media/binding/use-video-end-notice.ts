import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { isCaptureBusy } from '../capture/capture-state.ts'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { tellNoVideo, withdrawNoVideo } from '../capture/tell-no-video.ts'
import type { BoundRecording } from './use-bound-recording.ts'

/** A meeting has one video, which ends when its recording breaks off. Whoever is in the call learns it when the sound goes on. */
export function useVideoEndNotice(
  controller: MeetingMediaController,
  { meetingId, goesOn, isUnderWay }: BoundRecording,
  hasVideo: boolean | undefined
): void {
  // One that the user has switched off, or that had lost its window, had ended before.
  const [meetingWithCutVideo, setMeetingWithCutVideo] = useState<string | null>(null)
  useEffect(
    () => (meetingId ? () => setMeetingWithCutVideo(isCaptureBusy(controller.getState().status) ? meetingId : null) : undefined),
    [controller, meetingId]
  )

  const isDue = goesOn && isUnderWay && hasVideo === true && meetingWithCutVideo === meetingId
  useEffect(() => {
    if (!isDue) return
    tellNoVideo(
      translate(
        'desktop:windowCapture.endedByInterruptionDetail',
        'The meeting’s video ended with the interruption, and there is one for each meeting.'
      )
    )
    return withdrawNoVideo
  }, [isDue])
}
