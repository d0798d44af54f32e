/*
 * Turns the state of the capture into one control for the dock. The order of the checks is their
 * rank: a capture under way comes before an existing video, that before the preference, and that
 * before an error. Only the failed and the ready state can be clicked, and both open the picker.
 */
import { AppWindow, Monitor, MonitorCheck, MonitorDot, MonitorOff, MonitorX } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { CaptureFramePreview } from '#packages/transcript-view/index.ts'
import type { MeetingMediaCaptureState } from '../../media/capture/capture-state.ts'
import type { CompactControlAction } from '../controls/unified-compact-controls.tsx'

interface VideoSituation {
  capture: MeetingMediaCaptureState
  hasLocalVideo: boolean
  /** The user's preference. */
  isEnabled: boolean
  openPicker: () => void
}

/** The control beside Stop: it offers to record video, or says why it doesn't. */
export function resolveVideoAction({ capture, hasLocalVideo, isEnabled, openPicker }: VideoSituation): CompactControlAction {
  if (capture.status === 'stopping') {
    const label = translate('desktop:windowCapture.stoppingVideo', 'Stopping video')
    return { label, icon: Monitor, loading: true, showLabel: true, disabled: true }
  }
  if (capture.status === 'starting' || capture.status === 'recording') return captureStatus(capture)
  // Ranks above the preference and the error: a meeting with a video says so even if the
  // preference is now off or a later capture failed.
  if (hasLocalVideo) {
    return {
      label: translate('desktop:windowCapture.videoRecorded', 'Video recorded'),
      tooltip: translate('desktop:windowCapture.videoRecordedTooltip', 'This meeting already has a video recording.'),
      icon: MonitorCheck,
      disabled: true
    }
  }
  // Also covers an earlier error, so no new attempt is offered while the preference is off.
  if (!isEnabled) {
    return {
      label: translate('desktop:windowCapture.videoOff', 'Video recording is off'),
      tooltip: translate('desktop:windowCapture.videoOffTooltip', 'Video recording is off in meeting preferences.'),
      icon: MonitorOff,
      disabled: true
    }
  }
  // A click asks for a source again. `||` puts the general text in place of an empty message as
  // well as a missing one.
  if (capture.status === 'error') {
    return {
      label: 'Video recording failed',
      tooltip: capture.error || 'Video recording could not start.',
      icon: MonitorX,
      onClick: openPicker
    }
  }
  return { label: translate('desktop:windowCapture.recordVideo', 'Record video'), icon: MonitorDot, onClick: openPicker }
}

function captureStatus({ status, sourceKind, sourceName, sourceAppName, previewDataUrl }: MeetingMediaCaptureState): CompactControlAction {
  const isWindow = sourceKind === 'window'
  // A window goes by its app's name, a screen by its own. For a window of an app called Notes the
  // label stays "Recording window" and the tooltip becomes "Recording window: Notes"; without a
  // name the tooltip is the label.
  const name = (isWindow ? sourceAppName : sourceName) ?? ''
  const [label, namedLabel] = isWindow
    ? [
        translate('desktop:windowCapture.recordingWindow', 'Recording window'),
        translate('desktop:windowCapture.recordingWindowNamed', 'Recording window: {{name}}', { name })
      ]
    : [
        translate('desktop:windowCapture.recordingScreen', 'Recording full screen'),
        translate('desktop:windowCapture.recordingScreenNamed', 'Recording full screen: {{name}}', { name })
      ]
  // While the status is 'starting' there is no preview, even if an image is already at hand.
  return {
    label,
    tooltip: name ? namedLabel : label,
    icon: isWindow ? AppWindow : Monitor,
    statusOnly: true,
    preview: status === 'recording' && previewDataUrl && (
      <CaptureFramePreview previewDataUrl={previewDataUrl} sourceKind={isWindow ? 'window' : 'screen'} sourceName={name} />
    )
  }
}
