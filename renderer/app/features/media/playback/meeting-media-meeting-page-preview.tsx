/*
 * Brings the recordings on this device and the uploaded video of a meeting together in one
 * section. The listed recordings go through `useRecordingChoice`, which tells the one on show; its
 * card reports what it can play, and that report decides what the folded row shows and whether
 * there can be a row at all. The cards share one export queue, which is told which recording is on
 * show. While folded, the section is hidden and not unmounted, so its cards and players stay as
 * they are.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { translate } from '#packages/i18n/index.ts'
import { MeetingVideoUploadSummary } from '../upload/meeting-video-upload-summary.tsx'
import { SavedToKiroa } from '../upload/saved-to-kiroa.tsx'
import type { UploadApi } from '../upload/use-meeting-video-upload.ts'
import { useMeetingMediaPocAvailability } from '../use-meeting-media-poc-availability.ts'
import { ExportQueue } from './export-queue.ts'
import type { MediaInfo } from './media-info.ts'
import { MeetingMediaRecordingCard } from './meeting-media-recording-card.tsx'
import type { PlaybackApi } from './playback-api.ts'
import { PlaybackProblem } from './playback-problem.tsx'
import { RecordingCardHeader } from './recording-card-header.tsx'
import { RecordingCarousel, RecordingCarouselControls } from './recording-carousel.tsx'
import { RecordingSummaryRow } from './recording-summary-row.tsx'
import { ServerMeetingVideo } from './server-meeting-video.tsx'
import { useCardReports } from './use-card-reports.ts'
import { useMeetingRecordings } from './use-meeting-recordings.ts'
import { useRecordingChoice } from './use-recording-choice.ts'
import { playVideo } from './video-player.tsx'

interface PreviewProps {
  meetingId: string
  /** Of the video that was uploaded for this meeting. */
  serverVideoUrl: string | null | undefined
  api?: PlaybackApi
  uploadApi?: UploadApi
  /**
   * Counts when the section is first mounted; a later change does not fold or unfold it.
   */
  defaultExpanded?: boolean
}

/** The videos of a meeting, at the top of its page. Once one can be played, they fold into a single row. */
export function MeetingMediaMeetingPagePreview(props: PreviewProps) {
  // The key mounts a new section for another meeting, so that folding, choice, reports and queue
  // all start afresh.
  return useMeetingMediaPocAvailability() && <MediaSection key={props.meetingId} {...props} />
}

function MediaSection(props: PreviewProps) {
  const { meetingId, api = window.desktopBridge.meetingMediaPoc, uploadApi, defaultExpanded = false } = props
  // Makes null and an empty address the same as a missing one, so that the checks below need to
  // know undefined alone.
  const serverVideoUrl = props.serverVideoUrl || undefined
  const { loading, isCapturing, visible, error, load } = useMeetingRecordings(api, meetingId)
  const choice = useRecordingChoice(visible)
  // Undefined when there is no recording to show.
  const active = visible[choice.activeIndex]
  const { reports, listeners } = useCardReports()
  // Filled by the server's video when it stands alone; with a recording on show, the header takes
  // its length from the card's report.
  const [serverMediaInfo, setServerMediaInfo] = useState<MediaInfo>()
  const { collapsed, expand, collapse, sectionRef, collapseRef, playRef } = useFolding(!defaultExpanded)
  // Made once in the initializer, since a new queue at a later render would no longer know what is
  // waiting or running.
  const [exportQueue] = useState(() => new ExportQueue())
  const activeId = active?.sessionId
  // A layout effect runs within the commit, so the queue knows the shown recording before its
  // microtask picks the first turn.
  useLayoutEffect(() => exportQueue.prefer(activeId), [exportQueue, activeId])

  // Stands after the hooks, which must run in the same order at each render. An error alone still
  // draws the section, so that loading can be retried.
  if (loading || isCapturing || (!active && !serverVideoUrl && error === undefined)) return null

  const report = active && reports[active.sessionId]
  // Undefined as well when the card has gone over to the server's copy, so that row and header no
  // longer speak of the local file.
  const local = report?.playsServerCopy ? undefined : active
  // A recording that is still being exported has no address yet, even if the server has a copy.
  const rowSource = local ? report?.playbackUrl : serverVideoUrl
  // The wish to fold is not enough: without something to play in the row, the section stays open
  // and shows its progress or its problem.
  const isFolded = collapsed && rowSource !== undefined
  const retryLoad = { label: translate('desktop:meetingMediaPreview.retryLoad', 'Retry loading recording'), run: load }

  // The key gives a new source a new row. A local recording also gets the state of its upload,
  // while the server's copy is marked as saved.
  function renderRow(src: string) {
    const row = { src, onPlay: expand, playRef }
    if (!local) return <RecordingSummaryRow key={src} {...row} status={<SavedToKiroa />} />
    return (
      <MeetingVideoUploadSummary key={src} meetingId={meetingId} sessionId={local.sessionId} api={uploadApi}>
        {(summary) => <RecordingSummaryRow {...row} {...summary} />}
      </MeetingVideoUploadSummary>
    )
  }

  return (
    <>
      {isFolded && renderRow(rowSource)}
      <section
        ref={sectionRef}
        hidden={isFolded}
        data-testid="meeting-media-preview"
        className="mb-6 overflow-hidden rounded-container border"
      >
        <RecordingCardHeader
          durationSeconds={(active ? report?.mediaInfo : serverMediaInfo)?.durationSeconds}
          bytes={local?.videoBytes}
          onCollapse={rowSource ? collapse : undefined}
          collapseRef={collapseRef}
        >
          {visible.length > 1 && <RecordingCarouselControls {...choice} />}
        </RecordingCardHeader>
        {!active && serverVideoUrl ? (
          <ServerMeetingVideo url={serverVideoUrl} active={!isFolded} onMediaInfo={setServerMediaInfo} />
        ) : (
          <>
            <RecordingCarousel {...choice}>
              {visible.map((recording, index) => (
                <MeetingMediaRecordingCard
                  key={recording.sessionId}
                  {...{ meetingId, recording, api, uploadApi, exportQueue, serverVideoUrl }}
                  ordinal={index + 1}
                  active={recording === active && !isFolded}
                  mediaInfo={reports[recording.sessionId]?.mediaInfo}
                  {...listeners}
                />
              ))}
            </RecordingCarousel>
            {error !== undefined && <PlaybackProblem text={error} retry={active ? undefined : retryLoad} />}
          </>
        )}
      </section>
    </>
  )
}

/** The row and the section take each other's place, and hand the focus on as they do. */
function useFolding(startsCollapsed: boolean) {
  const [collapsed, setCollapsed] = useState(startsCollapsed)
  const sectionRef = useRef<HTMLElement>(null)
  const collapseRef = useRef<HTMLButtonElement>(null)
  const playRef = useRef<HTMLButtonElement>(null)

  function expand(): void {
    // Draws the section at once, since a button that is still hidden cannot take the focus.
    flushSync(() => setCollapsed(false))
    collapseRef.current?.focus()
    // The other cards may hold videos too, but under a hidden parent, so this finds the one on
    // show. There may be none.
    const shown = [...(sectionRef.current?.querySelectorAll('video') ?? [])].find((video) => !video.closest('[hidden]'))
    if (shown) playVideo(shown)
  }

  function collapse(): void {
    // The row does not exist until this has been drawn, and before that `playRef` has nothing to
    // focus.
    flushSync(() => setCollapsed(true))
    playRef.current?.focus()
  }

  return { collapsed, expand, collapse, sectionRef, collapseRef, playRef }
}
