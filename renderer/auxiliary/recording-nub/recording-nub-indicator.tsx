import { CircleAlert, LoaderCircle, VolumeX } from 'lucide-react'
import { useEffect, useRef } from 'react'
import type { NubRecordingStatus } from '#shared/windows/recording-nub.ts'
import { useInSight } from '../page/use-in-sight.ts'

const BAR_LENGTHS = [4, 9, 14, 9, 4]
const BAR_DELAY_MS = 90
const FRAME_MS = 270

/** How the recording stands. */
export function RecordingNubIndicator({ status }: { status: NubRecordingStatus }) {
  if (status === 'recording') return <LiveWaveform />
  if (status === 'reconnecting') return <LoaderCircle role="img" aria-label="Reconnecting" className="animate-spin" />
  if (status === 'speaker-unavailable')
    return <VolumeX role="img" aria-label="Speaker audio unavailable — mic only" className="text-warning" />
  return <CircleAlert role="img" aria-label="Recording issue" className="text-error" />
}

/** It shows that the recording is live, not how loud it is. */
function LiveWaveform() {
  const waveform = useRef<HTMLSpanElement>(null)
  const isInSight = useInSight()
  useEffect(() => {
    if (!isInSight || matchMedia('(prefers-reduced-motion: reduce)').matches) return undefined
    const timer = setInterval(() => {
      for (const bar of waveform.current?.getAnimations({ subtree: true }) ?? []) bar.currentTime = Number(bar.currentTime) + FRAME_MS
    }, FRAME_MS)
    return () => clearInterval(timer)
  }, [isInSight])
  return (
    <span
      ref={waveform}
      role="img"
      aria-label="Recording live"
      className="nub-waveform flex h-5 flex-col items-center justify-center gap-0.5 text-success"
    >
      {BAR_LENGTHS.map((width, index) => (
        <span
          key={index}
          className="recording-nub-live-bar h-0.5 rounded-full bg-current"
          style={{ width, animationDelay: `${index * BAR_DELAY_MS}ms` }}
        />
      ))}
    </span>
  )
}
