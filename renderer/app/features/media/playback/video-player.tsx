import { useEffect, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { MediaInfo } from './media-info.ts'
import { usePosterFrame } from './use-poster-frame.ts'

interface VideoPlayerProps {
  src: string
  /** A player that is not shown does not play. */
  active: boolean
  onMediaInfo?: (info: MediaInfo) => void
  onFailedChange: (hasFailed: boolean) => void
}

export function VideoPlayer({ src, active, onMediaInfo, onFailedChange }: VideoPlayerProps) {
  const video = useRef<HTMLVideoElement>(null)
  const poster = usePosterFrame(src, onMediaInfo)
  useEffect(() => {
    if (!active) video.current?.pause()
  }, [active])

  return (
    <video
      ref={video}
      src={src}
      controls
      // A download is the browser's offer, not the app's; and as the app's engine it never lets a video out of the full screen again.
      controlsList="nodownload nofullscreen"
      preload="metadata"
      className="block aspect-video max-h-[min(26rem,55vh)] w-full scroll-mb-[calc(var(--desktop-dock-inset,0px)+1rem)] bg-black object-contain -outline-offset-2 [&::-webkit-media-controls-fullscreen-button]:hidden"
      onLoadStart={() => onFailedChange(false)}
      onError={() => onFailedChange(true)}
      {...poster}
      onPlay={(event) => {
        poster.onPlay(event)
        // In a low window its controls would lie under the dock.
        event.currentTarget.scrollIntoView({ block: 'nearest' })
      }}
    />
  )
}

export function videoErrorText(): string {
  return translate('desktop:meetingMediaPreview.videoError', 'Playback could not load. Try reopening the meeting.')
}
