/*
 * Draws a frame as a picture with a caption laid over its lower left corner. The kind of source
 * decides the icon and the label together, and the label also stands in for a missing name.
 * Nothing is kept between renders, so a new frame shows when the parent passes a new
 * `previewDataUrl`.
 */
import { AppWindow, Monitor } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { cn } from '#packages/ui/index.ts'

interface CaptureFramePreviewProps {
  previewDataUrl: string
  /** Anything but "screen" is a window. */
  sourceKind: string | null | undefined
  /**
   * An empty name gives way to the label as well.
   */
  sourceName?: string | null
  className?: string
}

/** The latest frame of the video that is being recorded, with the name of its source. */
export function CaptureFramePreview({ previewDataUrl, sourceKind, sourceName, className }: CaptureFramePreviewProps) {
  // `SourceIcon` needs its capital letter: JSX would take a lower-case name for an HTML tag.
  const [SourceIcon, label] =
    sourceKind === 'screen'
      ? [Monitor, translate('desktop:recordingNub.recordingScreen', 'Recording screen')]
      : [AppWindow, translate('desktop:recordingNub.recordingWindow', 'Recording window')]
  return (
    <figure aria-label={label} className={cn('relative aspect-video overflow-hidden rounded-container border bg-tertiary', className)}>
      <img
        src={previewDataUrl}
        alt={translate('desktop:recordingNub.recentVideoCapture', 'Recent video capture')}
        className="size-full object-cover"
      />
      <figcaption className="absolute bottom-2 left-2 flex max-w-[calc(100%-1rem)] items-center gap-1.5 rounded-control bg-black/70 px-2 py-1 text-x-small text-on-media">
        <SourceIcon aria-hidden className="size-3.5 shrink-0" />
        <span className="truncate">{sourceName || label}</span>
      </figcaption>
    </figure>
  )
}
