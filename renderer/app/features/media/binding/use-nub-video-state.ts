/*
 * Boils the capture's status, the preference and the stored video down to one nub status, and
 * sends it over the desktop bridge with the source and preview whenever one of them changes.
 */
import { useEffect } from 'react'
import type { NubVideoState } from '#shared/windows/recording-nub.ts'
import { isCaptureBusy, type MeetingMediaCaptureState } from '../capture/capture-state.ts'

const MAX_SOURCE_NAME_LENGTH = 256

type NubStatus = NubVideoState['status']

export function nubStatusOf(status: MeetingMediaCaptureState['status'], isEnabled: boolean, hasVideo: boolean | undefined): NubStatus {
  // A busy capture outranks the preference, so 'off' shows only once the capture has ended.
  if (isCaptureBusy(status)) return status
  if (!isEnabled) return 'off'
  // Outranks an earlier error; while `hasVideo` is still undefined, 'ready' or 'error' is
  // answered.
  if (hasVideo) return 'recorded'
  return status === 'error' ? 'error' : 'ready'
}

/** Tells the floating nub how the meeting's video stands. Without a status the nub shows nothing of video. */
export function useNubVideoState(meetingId: string | null, status: NubStatus, capture: MeetingMediaCaptureState, isAsking: boolean): void {
  const { sourceKind, previewDataUrl } = capture
  const sourceName = (sourceKind === 'window' ? capture.sourceAppName : capture.sourceName)?.slice(0, MAX_SOURCE_NAME_LENGTH)

  useEffect(() => {
    if (!meetingId) return
    const details = {
      previewDataUrl,
      ...(sourceKind && { sourceKind }),
      ...(sourceName && { sourceName }),
      ...(status === 'ready' && isAsking && { awaitingSource: true })
    }
    window.desktopBridge.recording.updateNubVideoState({ meetingId, status, ...(status && details) })
  }, [meetingId, status, sourceKind, sourceName, previewDataUrl, isAsking])

  // Keyed on the meeting alone: as a clean-up of the effect above, this null would go out before
  // each new preview.
  useEffect(
    () => (meetingId ? () => window.desktopBridge.recording.updateNubVideoState({ meetingId, status: null }) : undefined),
    [meetingId]
  )
}
