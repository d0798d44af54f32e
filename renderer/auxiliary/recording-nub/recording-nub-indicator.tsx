import { CircleAlert, LoaderCircle, VolumeX } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { NubRecordingStatus } from '#shared/windows/recording-nub.ts'
import { useInSight } from '../page/use-in-sight.ts'

const BAR_LENGTHS = [4, 9, 14, 9, 4]
const POSE_MS = 270
/** How long the bars are in each of the four poses of the wave, which runs from the first bar to the last. */
const POSES = [0, 3, 6, 9].map((time) => BAR_LENGTHS.map((length, bar) => length * (1 - 0.55 * heightOfWave(time - bar))))

/** How the recording stands. */
export function RecordingNubIndicator({ status }: { status: NubRecordingStatus }) {
  if (status === 'recording') return <LiveWaveform />
  if (status === 'reconnecting') return <LoaderCircle role="img" aria-label="Reconnecting" className="animate-spin" />
  if (status === 'speaker-unavailable')
    return <VolumeX role="img" aria-label="Speaker audio unavailable — mic only" className="text-warning" />
  return <CircleAlert role="img" aria-label="Recording issue" className="text-error" />
}

/** It shows that the recording is live, not how loud it is. Its poses stand in a strip, of which the box shows one. */
function LiveWaveform() {
  const strip = useRef<HTMLSpanElement>(null)
  const isInSight = useInSight()
  useEffect(() => {
    if (!isInSight || matchMedia('(prefers-reduced-motion: reduce)').matches) return undefined
    // A running animation would wake the browser for every frame, and a changed style would have the window's parts measured anew.
    const wave = strip.current!.animate({ translate: ['0 0', '0 -100%'] }, { duration: POSES.length, easing: `steps(${POSES.length})` })
    wave.pause()
    let pose = 0
    const timer = setInterval(() => {
      pose = (pose + 1) % POSES.length
      wave.currentTime = pose
    }, POSE_MS)
    return () => {
      clearInterval(timer)
      wave.cancel()
    }
  }, [isInSight])
  return (
    <span role="img" aria-label="Recording live" className="nub-waveform h-5 w-3.5 overflow-hidden text-success">
      <span ref={strip} className="block">
        {POSES.map((lengths, pose) => (
          <span key={pose} className="flex h-5 flex-col items-center justify-center gap-0.5">
            {lengths.map((width, bar) => (
              <span key={bar} className="h-0.5 rounded-full bg-current" style={{ width }} />
            ))}
          </span>
        ))}
      </span>
    </span>
  )
}

/** Between 0 and 1. Its length is 12. */
function heightOfWave(position: number): number {
  return 1 - Math.abs(((position + 12) % 12) / 6 - 1)
}
