/*
 * Keeps the video encoder warm while isTime holds. Each warm-up first cancels the one before, and
 * leaving the effect cancels the last.
 */
import { useEffect } from 'react'
import { detach } from '../../../base/error-reporting/detach.ts'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { subscribeMeetingMediaRecordingFormat } from '../recording-options.ts'

const WARMUP_DELAY_MS = 500

/** Warms the encoder up while there is time for it, and again when the user chooses another format. */
export function useEncoderWarmup(controller: MeetingMediaController, isTime: boolean): void {
  useEffect(() => {
    if (!isTime) return undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    let isOver = false

    async function warmUp(): Promise<void> {
      await controller.cancelWarmup()
      // The effect may have been cleaned up during the await; warming up then would leave an
      // encoder running that nobody cancels.
      if (!isOver) await controller.warmup()
    }

    function schedule(): void {
      // Restarts the wait: format changes at 0, 200 and 400 ms give one warm-up, at 900 ms.
      clearTimeout(timer)
      timer = setTimeout(() => detach(warmUp(), 'warm the video encoder up'), WARMUP_DELAY_MS)
    }

    schedule()
    const unsubscribe = subscribeMeetingMediaRecordingFormat(schedule)
    return () => {
      isOver = true
      clearTimeout(timer)
      unsubscribe()
      void controller.cancelWarmup()
    }
  }, [controller, isTime])
}
