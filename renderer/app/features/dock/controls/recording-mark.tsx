import { AudioLines } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { cn, usePrefersReducedMotion } from '#packages/ui/index.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'

export type RecordingMarkState = 'idle' | 'live' | 'paused'

const WAVE_HEIGHTS = [7, 12, 16, 10, 6]
const WAVE_CYCLE_MS = 900
const BAR_STAGGER_MS = 90
const WAVE_TROUGH = 0.55
/** How high the bars stand while nobody speaks. */
const RESTING_SCALE = 0.7
/**
 * A word and a reading of the level that come close together are one step: each frame costs, and nobody sees two so near. The
 * readings themselves are 100 ms apart, and each is seen.
 */
const SHORTEST_STEP_MS = 60
/** Only the microphone is measured. The other side's voice shows in the words that come. */
const LEVEL_OF_WORDS = 0.6

/** The sign of a recording: a wave that runs while somebody speaks. */
export function RecordingMark({ state }: { state: RecordingMarkState }) {
  if (state === 'idle') return <AudioLines aria-hidden className="size-4" />
  return <Wave key={state} isLive={state === 'live'} />
}

function Wave({ isLive }: { isLive: boolean }) {
  const row = useRef<HTMLSpanElement>(null)
  const isMoving = !usePrefersReducedMotion() && isLive

  // The wave moves a step with each reading of the level and each word, and rests in silence. At the screen's own rate it would cost
  // a fifth of a core.
  useLayoutEffect(() => {
    if (!isMoving) return undefined
    const bars = [...row.current!.children] as HTMLElement[]
    let drawnAt = 0
    const draw = (level: number) => {
      drawnAt = performance.now()
      for (const [index, bar] of bars.entries()) bar.style.scale = `1 ${barScale(drawnAt - index * BAR_STAGGER_MS, level)}`
    }
    draw(0)
    return useRecordingStore.subscribe(({ audioLevel, audioLevelReadings, partialSegment }, before) => {
      if (audioLevelReadings === before.audioLevelReadings && partialSegment === before.partialSegment) return
      // The step to rest is never left out: no other comes in silence.
      if (partialSegment && performance.now() - drawnAt < SHORTEST_STEP_MS) return
      draw(Math.max(audioLevel, partialSegment ? LEVEL_OF_WORDS : 0))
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
  return between(RESTING_SCALE, between(WAVE_TROUGH, 1, crest), level)
}

function between(low: number, high: number, fraction: number): number {
  return low + (high - low) * fraction
}
