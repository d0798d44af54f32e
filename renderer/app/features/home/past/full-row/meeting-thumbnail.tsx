/*
 * Fills a box of fixed size with a meeting's picture, or with an icon and a reason when there is
 * none. The meeting's state picks between a tile and the picture. The picture loads the cues of a
 * track, turns a moment of the video into a region of the sprite, and scales that region to the
 * width of the box. One piece of state, the frame being played, decides between the still picture
 * and the animation.
 */
import { Mic, Phone, VideoOff } from 'lucide-react'
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { Meeting, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { cn, Skeleton, type IconView } from '#packages/ui/index.ts'
import { getQuotaBlockingMessages, isMeetingAnalysisBlocked } from '../../../meeting-records/meeting-analysis-block.ts'
import { isLocalRecording, isVoiceOrPhoneMeeting } from '../../../meeting-records/meeting-source.ts'
import { findThumbnailPosition, useVTTCues } from './thumbnail-track.ts'

const THUMBNAIL_WIDTH = 88
const THUMBNAIL_HEIGHT = 52
const FRAME_MS = 200

/** A picture of a meeting's video, or a tile that says why there is none. */
export function MeetingThumbnail({ meeting }: { meeting: MeetingEntry }) {
  return (
    <div className="relative shrink-0 overflow-hidden rounded-md" style={{ width: THUMBNAIL_WIDTH, height: THUMBNAIL_HEIGHT }}>
      {renderThumbnail(meeting)}
    </div>
  )
}

/**
 * The first match wins, so the order matters: a recorded phone call whose analysis is blocked
 * shows the block, and a phone call that was not recorded says "Not recorded" rather than "Phone
 * call".
 */
function renderThumbnail(meeting: MeetingEntry): ReactNode {
  const { data } = meeting
  if (isMeetingAnalysisBlocked(meeting)) {
    const { shortStatus, subStatus } = getQuotaBlockingMessages(data.processing_status)
    return (
      <Tile icon={VideoOff} className="gap-0 bg-error-dark text-[9px] text-on-media">
        <span className="font-medium">{shortStatus}</span>
        <span className="text-[8px]">{subStatus}</span>
      </Tile>
    )
  }
  if (data.is_recorded !== true) return <Tile icon={VideoOff}>{translate('desktop:home.thumbnail.notRecorded', 'Not recorded')}</Tile>
  if (isVoiceOrPhoneMeeting(meeting)) return <Tile icon={Phone}>{translate('desktop:home.thumbnail.phoneCall', 'Phone call')}</Tile>
  if (isLocalRecording(meeting)) return <Tile icon={Mic}>{translate('desktop:home.thumbnail.recording', 'Recording')}</Tile>
  return <Picture {...data} />
}

function Tile({ icon: Icon, className, children }: { icon: IconView; className?: string; children: ReactNode }) {
  return (
    <div
      className={cn(
        'flex size-full flex-col items-center justify-center gap-1 bg-tertiary text-[10px] text-secondary',
        className,
        'leading-tight'
      )}
    >
      <Icon aria-hidden className="size-3.5" />
      {children}
    </div>
  )
}

/** The still picture, and under the pointer one frame of the sprite after the other. */
function Picture({ pre_signed_vtt_url: track, pre_signed_sprite_url: sprite, pre_signed_preview_thumbnail_url: preview }: Meeting) {
  const cues = useVTTCues(track)
  /** Undefined at rest. */
  const [frame, setFrame] = useState<number>()
  // The timer depends on whether a frame is playing, not on which one, so it is not set up again
  // at each step. A tick that finds the frame undefined leaves it so, and the picture stays at
  // rest.
  const isPlaying = frame !== undefined
  useEffect(() => {
    if (!isPlaying) return
    const timer = setInterval(() => setFrame((shown) => (shown === undefined ? shown : (shown + 1) % cues.length)), FRAME_MS)
    return () => clearInterval(timer)
  }, [isPlaying, cues.length])

  const region = useMemo(() => {
    const [first, last] = [cues[0], cues.at(-1)]
    if (!first || !last) return undefined
    // At rest the middle of the track is shown: cues from 0 to 179 seconds give 89.5, which falls
    // in the cue from 60 to 119. While playing, a frame number beyond the cues falls back to the
    // first one.
    const seconds = frame === undefined ? (first.startTime + last.endTime) / 2 : (cues[frame] ?? first).startTime
    return findThumbnailPosition(seconds * 1000, cues)
  }, [cues, frame])

  // The layers lie in order: the skeleton at the bottom, the sprite frame over it, the still on
  // top until playing starts. Entering starts at frame 1, or at 0 when there is a single cue, and
  // does nothing while there are no cues. A region 160 wide is scaled by 88 / 160 = 0.55.
  return (
    <div
      data-testid="meeting-thumbnail-picture"
      className="size-full"
      onPointerEnter={() => sprite && cues.length > 0 && setFrame(1 % cues.length)}
      onPointerLeave={() => setFrame(undefined)}
    >
      <Skeleton className="absolute inset-0" />
      {sprite && region && (
        <div
          data-testid="meeting-thumbnail-frame"
          className="absolute top-0 left-0 origin-top-left"
          style={{
            width: region.width,
            height: region.height,
            backgroundImage: `url(${JSON.stringify(sprite)})`,
            backgroundPosition: `${-region.x}px ${-region.y}px`,
            transform: `scale(${THUMBNAIL_WIDTH / region.width})`
          }}
        />
      )}
      {preview && !isPlaying && (
        <img
          src={preview}
          alt={translate('desktop:home.thumbnail.picture', 'Meeting thumbnail')}
          className="absolute inset-0 size-full object-cover"
        />
      )}
    </div>
  )
}
