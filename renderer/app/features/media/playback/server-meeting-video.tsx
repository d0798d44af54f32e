/*
 * Plays the backend's copy of a recording and says below it either that it is saved or that it
 * does not play. The address in use is state of its own, apart from the url prop: a newly signed
 * one is taken up only after the current one has failed.
 */
import { Cloud } from 'lucide-react'
import { useState } from 'react'
import { RecordingStatusLine } from '../upload/recording-status-line.tsx'
import { savedToKiroaText } from '../upload/saved-to-kiroa.tsx'
import type { MediaInfo } from './media-info.ts'
import { PlaybackProblem } from './playback-problem.tsx'
import { videoErrorText, VideoPlayer } from './video-player.tsx'

interface ServerMeetingVideoProps {
  url: string
  active?: boolean
  onMediaInfo?: (info: MediaInfo) => void
}

/** Plays the video that the backend holds. Its address is signed anew now and then, which must not interrupt the viewer. */
export function ServerMeetingVideo({ url, active = true, onMediaInfo }: ServerMeetingVideoProps) {
  const [source, setSource] = useState(url)
  const [hasFailed, setHasFailed] = useState(false)
  // Setting state while rendering makes React render again at once. Source and url are equal by
  // then, so this does not repeat. If no newer address has come, the failure stays on show.
  if (hasFailed && url !== source) {
    setSource(url)
    setHasFailed(false)
  }

  return (
    <>
      <VideoPlayer src={source} active={active} onMediaInfo={onMediaInfo} onFailedChange={setHasFailed} />
      {hasFailed ? (
        <PlaybackProblem text={videoErrorText()} />
      ) : (
        <RecordingStatusLine icon={<Cloud className="text-success" />}>{savedToKiroaText()}</RecordingStatusLine>
      )}
    </>
  )
}
