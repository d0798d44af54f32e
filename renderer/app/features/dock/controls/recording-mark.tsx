import { AudioLines } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import './recording-mark.css'

export type RecordingMarkState = 'idle' | 'live' | 'paused'

const WAVE_HEIGHTS = [7, 12, 16, 10, 6]
const BAR_STAGGER_MS = 90

export function RecordingMark({ state }: { state: RecordingMarkState }) {
  if (state === 'idle') return <AudioLines aria-hidden className="size-4" />
  const isLive = state === 'live'
  return (
    <span role="img" aria-label={isLive ? 'Recording live' : 'Recording paused'} className="flex h-4 shrink-0 items-center gap-0.5">
      {WAVE_HEIGHTS.map((height, index) => (
        <span
          key={index}
          className={cn('w-0.5 rounded-full', isLive ? 'recording-wave bg-(--badge-green-dot)' : 'bg-(--text-primary)')}
          style={{ height, animationDelay: `${index * BAR_STAGGER_MS}ms` }}
        />
      ))}
    </span>
  )
}
