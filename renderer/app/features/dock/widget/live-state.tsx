import { Square } from 'lucide-react'
import { translate } from '#packages/i18n/index.ts'
import { SpeakerNamesPromptBanner } from '#packages/transcript-view/index.ts'
import { announce } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import type { VideoCaptureBinding } from '../../media/binding/use-meeting-media-capture-controller.ts'
import { useAdhocRecordingState } from '../../recording/starting/use-adhoc-recording-state.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import {
  allowSpeakerNamesAccess,
  dismissSpeakerNamesPrompt,
  useSpeakerNamesPromptStore
} from '../../speakers/speaker-names-prompt-store.ts'
import type { CompactControlAction } from '../controls/unified-compact-controls.tsx'
import { useVideoControl } from '../video/use-video-control.tsx'
import { DockedRecordingWidgetSurface } from './docked-recording-widget-surface.tsx'
import { MeetingTranscriptPanel } from './meeting-transcript-panel.tsx'
import { useWidgetExpansion } from './use-widget-expansion.ts'
import { resolveWidgetPresentation } from './widget-presentation.ts'
import type { WidgetStateOf } from './widget-state.ts'

interface LiveStateProps {
  state: WidgetStateOf<'live'>
  video: VideoCaptureBinding
}

/** The meeting is being recorded, or is about to be. */
export function LiveState({ state, video }: LiveStateProps) {
  const { meetingId, isStarting } = state
  const { markState, actionPending } = resolveWidgetPresentation(state)
  const { collapse, ...expansion } = useWidgetExpansion(meetingId)
  const { stopRecording, isStopping } = useAdhocRecordingState(meetingId)
  const videoControl = useVideoControl(meetingId, video)
  const isReconnecting = useRecordingStore((recording) => recording.isReconnecting)
  const asksForSpeakerNames = useSpeakerNamesPromptStore((prompt) => prompt.visible)

  function stop(): void {
    video.cancelPendingCapture()
    detach(video.controller.stop('user'), 'stop the video')
    detach(stopRecording(), 'stop the recording')
    collapse()
    announce(translate('desktop:liveState.paused', 'Recording paused'))
  }

  const action: CompactControlAction = {
    label: 'Stop',
    icon: Square,
    filled: true,
    // The microphone is open from the press on, though nothing is written down yet.
    showLabel: actionPending,
    // The last words can take seconds to come, and the user has to see that the press was taken.
    loading: isStopping,
    onClick: stop
  }
  const statusLabel = isReconnecting
    ? translate('desktop:liveState.reconnecting', 'Reconnecting…')
    : translate('desktop:liveState.recording', 'Recording')

  return (
    <>
      <DockedRecordingWidgetSurface
        {...expansion}
        markState={isStopping ? 'paused' : markState}
        compactAction={action}
        secondaryAction={videoControl.action}
        statusLabel={isStarting || isStopping ? undefined : statusLabel}
      >
        <MeetingTranscriptPanel
          meetingId={meetingId}
          hasLiveLines
          emptyLabel={
            isStarting
              ? translate('desktop:liveState.starting', 'Starting recording…')
              : translate('desktop:liveState.listening', 'Listening…')
          }
          banner={
            asksForSpeakerNames && <SpeakerNamesPromptBanner onAllow={allowSpeakerNamesAccess} onDismiss={dismissSpeakerNamesPrompt} />
          }
          onMinimize={collapse}
        />
      </DockedRecordingWidgetSurface>
      {videoControl.picker}
    </>
  )
}
