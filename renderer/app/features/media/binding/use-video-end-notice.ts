import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { isCaptureBusy } from '../capture/capture-state.ts'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { tellNoVideo, withdrawNoVideo } from '../capture/tell-no-video.ts'
import type { BoundRecording } from './use-bound-recording.ts'

/** Says, when an interrupted recording goes on, that its video does not: a meeting has one, which has ended. */
export function useVideoEndNotice(
  controller: MeetingMediaController,
  { meetingId, goesOn, isUnderWay }: BoundRecording,
  hasVideo: boolean | undefined
): void {
  // A video that the user had switched off, or that had lost its window, was not cut by the interruption.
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
