/*
 * Draws a recording folded into one row, with a still of the video, its length, a status and an
 * optional action. The video element serves only as a picture: it is muted, out of the tab order
 * and deaf to the pointer, and a press on the row goes to the caller's onPlay. Its events feed the
 * poster hook, which moves the video to the still frame and reports the media info from which the
 * row takes the length.
 */
import { ChevronRight, Play } from 'lucide-react'
import { useState, type ReactNode, type Ref } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MediaInfo } from './media-info.ts'
import { formatDuration } from './time-texts.ts'
import { usePosterFrame } from './use-poster-frame.ts'

interface RecordingSummaryRowProps {
  src: string
  status: ReactNode
  /**
   * Placed beside the button, since one control may not be nested in another. The button's
   * stretched area is absolutely positioned, so the action has to be positioned too if it is to
   * take its own clicks.
   */
  action?: ReactNode
  onPlay: () => void
  playRef?: Ref<HTMLButtonElement>
}

/** The folded section: a glimpse of the video, which a press opens and plays. */
export function RecordingSummaryRow({ src, status, action, onPlay, playRef }: RecordingSummaryRowProps) {
  // Empty until the video's metadata is read, and so the row first appears without a length.
  const [{ durationSeconds }, setMediaInfo] = useState<MediaInfo>({})
  const poster = usePosterFrame(src, setMediaInfo)
  // Goes inside the button when there is no action, and after the action otherwise, so it stays at
  // the row's right end.
  const chevron = <ChevronRight aria-hidden className="mr-1 size-4 shrink-0 text-secondary" />

  return (
    <div className="relative mb-6 flex items-center gap-2 rounded-container border p-2 transition-colors hover:bg-secondary">
      {/* The button reaches under the whole row, so that the chevron beyond the action opens it too. */}
      <button
        ref={playRef}
        type="button"
        onClick={onPlay}
        className="flex min-w-0 flex-1 items-center gap-3 text-left outline-none before:absolute before:-inset-px before:rounded-container before:border before:border-transparent focus-visible:before:border-focus"
      >
        <span className="relative grid h-12 w-21 shrink-0 place-items-center overflow-hidden rounded-control bg-black">
          <video
            src={src}
            muted
            playsInline
            preload="metadata"
            tabIndex={-1}
            aria-hidden
            className="pointer-events-none absolute size-full object-cover"
            {...poster}
          />
          <span className="relative grid size-6 place-items-center rounded-full bg-black/60 text-on-media">
            <Play aria-hidden className="size-3 fill-current" />
          </span>
        </span>
        <span className="relative min-w-0 flex-1">
          <span className="block text-small font-medium">{translate('desktop:meetingMediaPreview.playRecording', 'Play recording')}</span>
          <span className="flex min-h-4.5 items-center gap-1.5 text-table-cell whitespace-nowrap text-secondary tabular-nums">
            {durationSeconds && <span>{formatDuration(durationSeconds)}</span>}
            {durationSeconds && status && <span aria-hidden>·</span>}
            {status}
          </span>
        </span>
        {!action && chevron}
      </button>
      {action}
      {action && chevron}
    </div>
  )
}
