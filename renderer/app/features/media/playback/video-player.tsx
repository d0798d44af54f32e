import { Maximize, Minimize } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { cn } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import type { MediaInfo } from './media-info.ts'
import { usePosterFrame } from './use-poster-frame.ts'

/** Every player stops with it when the sound server ends or is restarted, as by an update. The video itself is whole. */
const SOUND_LOST = 'AUDIO_RENDERER_ERROR'

interface VideoPlayerProps {
  src: string
  /** A player that is not shown does not play. */
  active: boolean
  onMediaInfo?: (info: MediaInfo) => void
  onFailedChange: (hasFailed: boolean) => void
}

export function VideoPlayer({ src, active, onMediaInfo, onFailedChange }: VideoPlayerProps) {
  const frame = useRef<HTMLDivElement>(null)
  const video = useRef<HTMLVideoElement>(null)
  const poster = usePosterFrame(src, onMediaInfo)
  /** Where it stopped when the sound was lost, in seconds. There it goes on. */
  const lostAt = useRef(0)
  const [isFullScreen, setIsFullScreen] = useState(false)
  useEffect(() => {
    const element = frame.current
    const follow = () => setIsFullScreen(document.fullscreenElement === element)
    element?.addEventListener('fullscreenchange', follow)
    return () => element?.removeEventListener('fullscreenchange', follow)
  }, [])
  useEffect(() => {
    if (active) return
    video.current?.pause()
    if (document.fullscreenElement === frame.current) detach(document.exitFullscreen(), 'leave the full screen')
  }, [active])

  function toggleFullScreen(): void {
    detach(isFullScreen ? document.exitFullscreen() : frame.current!.requestFullscreen(), 'change the size of a video')
    // Space and the arrows are to work the video.
    video.current?.focus()
  }

  function handleError(player: HTMLVideoElement): void {
    if (!player.error?.message.includes(SOUND_LOST)) return onFailedChange(true)
    const hasPlayed = player.played.length > 0
    if (hasPlayed) lostAt.current = player.ended ? 0 : player.currentTime
    // The next press on play loads it anew.
    if (player.paused || hasPlayed) return
    // There is no sound server, and the press on play would come to nothing. A muted player needs none.
    if (player.muted) return onFailedChange(true)
    player.muted = true
    playVideo(player)
  }

  const Icon = isFullScreen ? Minimize : Maximize
  const label = isFullScreen
    ? translate('desktop:meetingMediaPreview.exitFullScreen', 'Exit full screen')
    : translate('desktop:meetingMediaPreview.fullScreen', 'Full screen')
  return (
    <div ref={frame} className="relative">
      <video
        ref={video}
        src={src}
        controls
        // The app offers no download, and the browser's own full screen button would lead in, but not out again.
        controlsList="nodownload nofullscreen"
        preload="metadata"
        className={cn(
          'block w-full bg-black object-contain -outline-offset-2 [&::-webkit-media-controls-fullscreen-button]:hidden',
          isFullScreen ? 'h-full outline-none' : 'aspect-video max-h-[min(26rem,55vh)] scroll-mb-[calc(var(--desktop-dock-inset,0px)+1rem)]'
        )}
        onLoadStart={() => onFailedChange(false)}
        onError={(event) => handleError(event.currentTarget)}
        {...poster}
        onLoadedMetadata={(event) => {
          poster.onLoadedMetadata(event)
          if (lostAt.current > 0) event.currentTarget.currentTime = lostAt.current
        }}
        onPlay={(event) => {
          if (event.currentTarget.error) return playVideo(event.currentTarget)
          poster.onPlay(event)
          // In a low window the player's controls would lie under the dock.
          event.currentTarget.scrollIntoView({ block: 'nearest' })
        }}
        // At a click on the picture the browser's own player does this only while it has its full screen button.
        onClick={({ currentTarget }) => (currentTarget.paused ? playVideo(currentTarget) : currentTarget.pause())}
      />
      <button
        type="button"
        aria-label={label}
        title={label}
        onClick={toggleFullScreen}
        className="absolute top-2 right-2 grid size-8 place-items-center rounded-control border border-transparent bg-black/60 text-on-media outline-none hover:bg-black/80 focus-visible:border-current"
      >
        <Icon aria-hidden className="size-4" />
      </button>
    </div>
  )
}

/** After an error a player does nothing more, even when told to play, unless it loads its video anew. */
export function playVideo(video: HTMLVideoElement): void {
  if (video.error) video.load()
  // The player's own controls are there for another try.
  video.play().catch(() => {})
}

export function videoErrorText(): string {
  return translate('desktop:meetingMediaPreview.videoError', 'Playback could not load. Try reopening the meeting.')
}
