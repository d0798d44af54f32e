/*
 * Shows how long a recording has run, beside its title. The time is taken from the clock at each
 * tick and not counted up, so late or missed ticks do not add up to an error. Out of sight, the
 * timers rest.
 */
import { useEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { useInSight } from '../page/use-in-sight.ts'

export function RecordingPreviewHeader({ title, startedAt }: { title: string; startedAt: number }) {
  const elapsed = formatElapsedClock(useElapsedMs(startedAt))
  return (
    <header className="flex shrink-0 items-center gap-2 border-b px-4 py-2.5">
      <span aria-hidden className="size-2 shrink-0 rounded-full bg-red-500" />
      <span
        role="timer"
        aria-label={translate('desktop:recordingNub.elapsed', 'Recording for {{elapsed}}', { elapsed })}
        className="font-medium tabular-nums"
      >
        {elapsed}
      </span>
      <span className="own-direction truncate text-secondary">{title}</span>
    </header>
  )
}

function useElapsedMs(startedAt: number): number {
  const [now, setNow] = useState(Date.now)
  const isInSight = useInSight()
  useEffect(() => {
    if (!isInSight) return undefined
    const tick = (): void => setNow(Date.now())
    // The immediate timeout corrects the clock as soon as the window is in sight, without waiting
    // a second for the interval. `clearTimeout` stops both kinds, as browsers share their ids.
    const timers = [setTimeout(tick), setInterval(tick, 1000)]
    return () => timers.forEach(clearTimeout)
  }, [isInSight])
  return now - startedAt
}

/** "4:05", and from an hour on "1:04:05". */
export function formatElapsedClock(ms: number): string {
  // A start that lies ahead of `now` gives 0:00 and no negative time. For 3,845,000 ms there are
  // 3845 seconds: 1 hour, 64 % 60 = 4 minutes and 5 seconds, hence "1:04:05".
  const seconds = Math.max(0, Math.floor(ms / 1000))
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60]
  const padded = (value: number): string => String(value).padStart(2, '0')
  return `${hours > 0 ? `${hours}:${padded(minutes)}` : minutes}:${padded(seconds % 60)}`
}
