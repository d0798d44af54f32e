import { AudioLines } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { cn, usePrefersReducedMotion } from '#packages/ui/index.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'

export type RecordingMarkState = 'idle' | 'live' | 'paused'

const WAVE_HEIGHTS = [7, 12, 16, 10, 6]
const WAVE_CYCLE_MS = 900
const BAR_STAGGER_MS = 90
const WAVE_TROUGH = 0.55
/** How high the wave runs while the microphone hears nothing. */
const SILENT_SCALE = 0.7

/** The sign of a recording: a wave that runs while it is live, and swells with the user's voice. */
export function RecordingMark({ state }: { state: RecordingMarkState }) {
  if (state === 'idle') return <AudioLines aria-hidden className="size-4" />
  return <Wave key={state} isLive={state === 'live'} />
}

function Wave({ isLive }: { isLive: boolean }) {
  const row = useRef<HTMLSpanElement>(null)
  const isMoving = !usePrefersReducedMotion() && isLive

  // It moves one step with each reading of the level, a dozen a second. At the screen's own rate it would cost a fifth of a core.
  useEffect(() => {
    if (!isMoving) return undefined
    const bars = [...row.current!.children] as HTMLElement[]
    return useRecordingStore.subscribe(({ audioLevel, audioLevelReadings }, before) => {
      if (document.hidden || audioLevelReadings === before.audioLevelReadings) return
      const now = performance.now()
      for (const [index, bar] of bars.entries()) bar.style.scale = `1 ${barScale(now - index * BAR_STAGGER_MS, audioLevel)}`
    })
  }, [isMoving])

  return (
    <span
      ref={row}
      role="img"
      aria-label={isLive ? 'Recording live' : 'Recording paused'}
      className="flex h-4 shrink-0 items-center gap-0.5 contain-content"
    >
      {WAVE_HEIGHTS.map((height, index) => (
        <span
          key={index}
          className={cn('w-0.5 rounded-full', isLive ? 'bg-(--badge-green-dot) will-change-[scale]' : 'bg-(--text-primary)')}
          style={{ height }}
        />
      ))}
    </span>
  )
}

function barScale(timeMs: number, level: number): number {
  const crest = (1 - Math.cos((2 * Math.PI * timeMs) / WAVE_CYCLE_MS)) / 2
  return between(WAVE_TROUGH, 1, crest) * between(SILENT_SCALE, 1, level)
}

function between(low: number, high: number, fraction: number): number {
  return low + (high - low) * fraction
}
