import { useEffect } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import type { BoundRecording } from './use-bound-recording.ts'

const VIDEO_ENDED = 'video-ended-with-interruption'

/** A meeting has one video, which ends when its recording breaks off. Whoever is in the call learns it when the sound goes on. */
export function useVideoEndNotice({ goesOn, isUnderWay }: BoundRecording, hasVideo: boolean | undefined): void {
  const isDue = goesOn && isUnderWay && hasVideo === true
  useEffect(() => {
    if (!isDue) return
    toast({
      id: VIDEO_ENDED,
      variant: 'warning',
      duration: Infinity,
      title: translate('desktop:windowCapture.endedByInterruption', 'Only sound is being recorded'),
      description: translate(
        'desktop:windowCapture.endedByInterruptionDetail',
        'The meeting’s video ended with the interruption, and there is one for each meeting.'
      )
    })
    return () => dismissToast(VIDEO_ENDED)
  }, [isDue])
}
