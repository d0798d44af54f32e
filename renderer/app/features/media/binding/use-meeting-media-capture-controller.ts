import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { startPostHogFeatureFlagRefresh } from '../../../base/analytics/analytics.ts'
import { FeatureFlag } from '../../../base/feature-flags/feature-flag.ts'
import { useFeatureFlag } from '../../../base/feature-flags/use-feature-flag.ts'
import { isCaptureBusy } from '../capture/capture-state.ts'
import { createMeetingMediaPocController, type MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { useSyncController } from '../capture/use-sync-controller.ts'
import { useMeetingMediaCaptureEnabled } from '../preference/meeting-media-capture-enabled.ts'
import { useMeetingHasLocalVideo } from '../storage/use-meeting-has-local-video.ts'
import { useMeetingMediaPocAvailability } from '../use-meeting-media-poc-availability.ts'
import { useBoundRecording, type WidgetState } from './use-bound-recording.ts'
import { useEncoderWarmup } from './use-encoder-warmup.ts'
import { nubStatusOf, useNubVideoState } from './use-nub-video-state.ts'
import { useSourcePrompt } from './use-source-prompt.ts'
import { useVideoEndNotice } from './use-video-end-notice.ts'

/** The video capture as it goes along with a recording. */
export interface VideoCaptureBinding {
  controller: MeetingMediaController
  /** The user will be asked what to film as soon as the recording is live. */
  willAskForSource: boolean
  /** A recording has just gone live, and the user should choose what to film. */
  windowPickerRequested: boolean
  clearWindowPickerRequest: () => void
  /** The user is not to be asked any more during this recording. */
  cancelPendingCapture: () => void
  /** Tells the nub that the question for a source is no longer open. */
  settleSourcePrompt: () => void
}

/** The controller's state tells of its failures. */
const ignore = () => {}

/** Ties a video capture to the meeting that is being recorded: it is offered when that begins, and never outlasts it. */
export function useMeetingMediaCaptureController(widget: WidgetState): VideoCaptureBinding {
  const [controller] = useState(() => createMeetingMediaPocController({ api: window.desktopBridge.meetingMediaPoc }))
  const capture = useSyncController(controller)
  const isBusy = isCaptureBusy(capture.status)
  const recording = useBoundRecording(widget)
  const { meetingId } = recording
  const isAvailable = useMeetingMediaPocAvailability()
  const isEnabled = useMeetingMediaCaptureEnabled()
  const hasVideo = useMeetingHasLocalVideo(meetingId)
  const isFlagOn = useFeatureFlag(FeatureFlag.MEETING_VIDEO_RECORDING_V_OCT2026) === true
  const isWithdrawn = useWasEver(isFlagOn) && !isFlagOn

  useMeetingChange(controller, meetingId, isAvailable)
  // `isBusy` runs these again, for a capture that was still on its way at the first stop.
  useEffect(() => {
    if (isWithdrawn) controller.stop('page-left').catch(ignore)
  }, [controller, isWithdrawn, isBusy])
  useEffect(() => {
    if (!isEnabled) controller.stop('user').catch(ignore)
  }, [controller, isEnabled, isBusy])

  useVideoEndNotice(controller, recording, hasVideo)
  const { sourcePromptPending, ...prompt } = useSourcePrompt({ controller, recording, isAvailable, isEnabled, isBusy, hasVideo })
  const onRecordingOver = useEffectEvent((endedMeetingId: string | null) => {
    if (!meetingId || endedMeetingId !== meetingId) return
    prompt.cancelPendingCapture()
    controller.stop('meeting-ended').catch(ignore)
  })
  useEffect(() => {
    const { recording } = window.desktopBridge
    // Its last words can take seconds, and only after them the page hears that it stopped by itself.
    const cleanUps = [
      recording.onRecordingEnding((event) => onRecordingOver(event.endedMeetingId)),
      recording.onAutoStopped((event) => onRecordingOver(event.meetingId))
    ]
    return () => cleanUps.forEach((cleanUp) => cleanUp())
  }, [])

  useEncoderWarmup(controller, isAvailable && isEnabled && recording.isIdle)
  const isShown = isAvailable && !recording.isStarting && (isBusy || recording.isOnPage)
  useNubVideoState(meetingId, isShown ? nubStatusOf(capture.status, isEnabled, hasVideo) : null, capture, sourcePromptPending)

  // So that switching the feature off reaches an app that stays open.
  const wasAvailable = useWasEver(isAvailable)
  useEffect(() => (wasAvailable ? startPostHogFeatureFlagRefresh() : undefined), [wasAvailable])
  useEffect(() => () => void controller.dispose(), [controller])

  return { controller, ...prompt }
}

/** Ends the video of a meeting that is no longer the bound one, and shows what the new one has. */
function useMeetingChange(controller: MeetingMediaController, meetingId: string | null, isAvailable: boolean): void {
  const previous = useRef(meetingId)
  useEffect(() => {
    let isCurrent = true
    const stopped = previous.current === meetingId ? Promise.resolve() : controller.stop(meetingId ? 'page-left' : 'meeting-ended')
    previous.current = meetingId
    stopped.then(() => (isCurrent && meetingId && isAvailable ? controller.loadLatestRecording(meetingId) : undefined)).catch(ignore)
    return () => void (isCurrent = false)
  }, [controller, meetingId, isAvailable])
}

function useWasEver(holds: boolean): boolean {
  const [hasHeld, setHasHeld] = useState(holds)
  if (holds && !hasHeld) setHasHeld(true)
  return hasHeld
}
