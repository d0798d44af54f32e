import { useRef, type SyntheticEvent } from 'react'
import { readMediaInfo, type MediaInfo } from './media-info.ts'

const POSTER_SECONDS = 2
const TOLERANCE_SECONDS = 0.05

type VideoEvent = SyntheticEvent<HTMLVideoElement>

interface Poster {
  source: string
  posterTime?: number
  /** The viewer has taken over. */
  settled: boolean
}

/** Handlers that let a video rest on a frame a little way in, as its first is often black, and still play it from the beginning. */
export function usePosterFrame(source: string, onMediaInfo?: (info: MediaInfo) => void) {
  const latest = useRef<Poster>({ source, settled: false })

  function currentPoster(): Poster {
    if (latest.current.source !== source) latest.current = { source, settled: false }
    return latest.current
  }

  function showPoster({ currentTarget: video }: VideoEvent): void {
    onMediaInfo?.(readMediaInfo(video))
    const poster = currentPoster()
    if (poster.settled || poster.posterTime !== undefined || video.currentTime !== 0 || !Number.isFinite(video.duration)) return
    poster.posterTime = Math.min(POSTER_SECONDS, video.duration / 4)
    if (poster.posterTime > 0) video.currentTime = poster.posterTime
  }

  return {
    onLoadedMetadata: showPoster,
    onDurationChange: showPoster,
    onPlay({ currentTarget: video }: VideoEvent) {
      const poster = currentPoster()
      // By the time this is heard, the video may have moved on from the poster.
      if (!poster.settled && poster.posterTime !== undefined) video.currentTime = 0
      poster.settled = true
    },
    onSeeking({ currentTarget: video }: VideoEvent) {
      const poster = currentPoster()
      if (poster.posterTime !== undefined && !isAtPoster(video, poster)) poster.settled = true
    }
  }
}

function isAtPoster({ currentTime }: HTMLVideoElement, { posterTime }: Poster): boolean {
  return posterTime !== undefined && Math.abs(currentTime - posterTime) < TOLERANCE_SECONDS
}
