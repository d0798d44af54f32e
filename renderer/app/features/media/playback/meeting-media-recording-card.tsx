/*
 * Shows one recording: a waiting line until there is an address, then the player with its upload
 * control, and a problem line where something fails. The playback hook supplies the address and
 * the failure, and what the player reports afterwards decides between the local file and the
 * server's copy. The outcome goes up through callbacks keyed by session id, so that a parent can
 * react without looking into the card. An inactive card is rendered hidden rather than left out,
 * so its export and its state carry on.
 */
import { useLayoutEffect, useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { playableAddress } from '#shared/media/playable-address.ts'
import { MeetingVideoUploadControl } from '../upload/meeting-video-upload-control.tsx'
import type { UploadApi } from '../upload/use-meeting-video-upload.ts'
import type { ExportQueue } from './export-queue.ts'
import { formatMediaSummary, type MediaInfo } from './media-info.ts'
import type { PlaybackApi } from './playback-api.ts'
import { PlaybackProblem } from './playback-problem.tsx'
import { recordingText } from './recording-card-header.tsx'
import { ServerMeetingVideo } from './server-meeting-video.tsx'
import { useRecordingPlayback } from './use-recording-playback.ts'
import { videoErrorText, VideoPlayer } from './video-player.tsx'

interface MeetingMediaRecordingCardProps {
  meetingId: string
  recording: RecordingIndexEntry
  api: PlaybackApi
  uploadApi: UploadApi | undefined
  exportQueue: ExportQueue
  serverVideoUrl: string | undefined
  /** The recording's place among the meeting's, from 1. */
  ordinal: number
  active: boolean
  mediaInfo: MediaInfo | undefined
  onMediaInfo: (sessionId: string, info: MediaInfo) => void
  onPlaysServerCopy: (sessionId: string, playsServerCopy: boolean) => void
  onPlaybackUrl: (sessionId: string, url: string | undefined) => void
}

/** Plays one local recording, or the backend's copy once the local one is of no more use. */
export function MeetingMediaRecordingCard(props: MeetingMediaRecordingCardProps) {
  const { meetingId, recording, uploadApi, serverVideoUrl, ordinal, active, mediaInfo, onMediaInfo, onPlaysServerCopy, onPlaybackUrl } =
    props
  const { sessionId } = recording
  const { url, processing, failure, canExport, exportPlayback } = useRecordingPlayback(props)
  // Without an address this stays undefined, and playableAddress is not called.
  const source = url && playableAddress(url)
  // The address that failed is kept instead of a flag, so that a failure lapses by itself: once
  // another source arrives, the two no longer match and the new one gets its own try.
  const [failedSource, setFailedSource] = useState<string>()
  const videoError = source !== undefined && failedSource === source
  // The server's copy needs an address of its own and a local video that either does not play or
  // cannot be prepared by trying again. A retryable failure keeps the local side, and with it the
  // retry button.
  const playsServerCopy = serverVideoUrl !== undefined && (videoError || failure?.retryable === false)
  const playableSource = videoError ? undefined : source

  // Before the paint: a section that is going to fold is not to be seen open.
  useLayoutEffect(() => onPlaysServerCopy(sessionId, playsServerCopy), [onPlaysServerCopy, sessionId, playsServerCopy])
  // The callbacks are dependencies of these effects, so they need a stable identity: a fresh
  // function on each render would report again after each render.
  useLayoutEffect(() => onPlaybackUrl(sessionId, playableSource), [onPlaybackUrl, sessionId, playableSource])

  // Both players get the same props, so media info arrives under this session id whichever of them
  // is playing.
  const player = { active, onMediaInfo: (info: MediaInfo) => onMediaInfo(sessionId, info) }
  // Starting a retry clears the failure, so the problem line gives way to the waiting text until
  // the export ends.
  const retry = { label: translate('desktop:meetingMediaPreview.retry', 'Retry processing'), run: exportPlayback, disabled: processing }

  // With a failure and no source this draws nothing, because the card shows the problem line
  // itself.
  function renderLocalCopy() {
    if (!source) {
      if (failure) return null
      return (
        // This line makes the card as high as the row that takes its place, so that the note below does not move.
        <p role="status" className="px-3 text-center text-table-cell leading-6 text-secondary">
          {waitingText(recording, processing)}
        </p>
      )
    }
    const mediaSummary = formatMediaSummary(mediaInfo, recording.videoBytes)
    return (
      <>
        <VideoPlayer src={source} {...player} onFailedChange={(hasFailed) => setFailedSource(hasFailed ? source : undefined)} />
        {videoError && <PlaybackProblem text={videoErrorText()} />}
        <MeetingVideoUploadControl meetingId={meetingId} sessionId={sessionId} api={uploadApi} mediaSummary={mediaSummary} />
      </>
    )
  }

  return (
    <article hidden={!active} data-testid={`meeting-recording-${sessionId}`} data-kind="meeting-recording">
      <h3 className="sr-only">{`${recordingText()} ${ordinal}`}</h3>
      {playsServerCopy ? <ServerMeetingVideo url={serverVideoUrl} {...player} /> : renderLocalCopy()}
      {failure && !playsServerCopy && <PlaybackProblem text={failure.text} retry={canExport && failure.retryable ? retry : undefined} />}
    </article>
  )
}

/**
 * The order matters. A partial recording with some video bytes is exported and reads "Preparing
 * playback…" meanwhile; one with 0 bytes is never exported by itself and falls through to "No
 * screen recording".
 */
function waitingText({ status, partial }: RecordingIndexEntry, processing: boolean): string {
  if (status === 'finalizing') return translate('desktop:meetingMediaPreview.finalizing', 'Saving recording…')
  if (processing) return translate('desktop:meetingMediaPreview.processing', 'Preparing playback…')
  if (partial) return translate('desktop:meetingMediaPreview.noScreenRecording', 'No screen recording')
  return translate('desktop:meetingMediaPreview.waiting', 'Video is saved. Playback is still being prepared.')
}
