/*
 * Draws a pill of two buttons: the wide one shows the status and title and calls onOpen, the
 * narrow square one calls onStop. It holds no state of its own, so the caller decides when the
 * pill is closing. While isStopping is true the pill fades and takes no pointer presses, and the
 * stop button is also disabled, which covers the keyboard.
 */
import { Square } from 'lucide-react'
import { cn } from '#packages/ui/index.ts'
import { RecordingMark } from '../controls/recording-mark.tsx'

const FOCUS = 'outline-none focus-visible:inset-ring focus-visible:inset-ring-(--border-focus)'

interface ActiveRecordingIslandProps {
  title: string
  /**
   * Changes only the word that is shown. The mark and both buttons are the same while a recording
   * is starting.
   */
  status: 'starting' | 'recording'
  onOpen: () => void
  onStop: () => void
  /**
   * Counts as false when left out. False is turned into undefined for data-closing, because an
   * attribute with the value "false" would still match the data-closing styles.
   */
  isStopping?: boolean
}

/** A recording in the top bar: it leads back to its meeting, or stops it. */
export function ActiveRecordingIsland({ title, status, onOpen, onStop, isStopping = false }: ActiveRecordingIslandProps) {
  // The visible title is cut short when long and hidden at 720px and below, so the tooltip and the
  // accessible name carry it in full.
  const openLabel = `Return to recording: ${title}`
  const stopLabel = `Stop recording: ${title}`
  return (
    <div
      data-closing={isStopping || undefined}
      data-leaves-keyboard
      className={cn(
        'group mt-2 flex h-8 max-w-[min(360px,36vw)] rounded-full border bg-primary text-x-small shadow-sm transition duration-200 hover:-translate-y-px motion-reduce:transition-none',
        'data-closing:pointer-events-none data-closing:scale-90 data-closing:opacity-0'
      )}
    >
      <button
        type="button"
        aria-label={openLabel}
        title={openLabel}
        onClick={onOpen}
        className={cn('flex min-w-0 items-center gap-2 rounded-l-full pl-3', FOCUS)}
      >
        <RecordingMark state="live" />
        <span className="font-medium">{status === 'starting' ? 'Starting' : 'Recording'}</span>
        <span className="own-direction truncate text-secondary max-[720px]:hidden">{title}</span>
      </button>
      <button
        type="button"
        aria-label={stopLabel}
        title={stopLabel}
        disabled={isStopping}
        onClick={onStop}
        className={cn('group/stop flex w-8 shrink-0 items-center justify-center rounded-r-full', FOCUS)}
      >
        <Square
          aria-hidden
          className={cn(
            'size-3.5 fill-current p-0.5 transition motion-reduce:transition-none',
            isStopping ? 'opacity-40' : 'opacity-60 group-hover:opacity-100 group-hover/stop:scale-125 group-active/stop:scale-95'
          )}
        />
      </button>
    </div>
  )
}
