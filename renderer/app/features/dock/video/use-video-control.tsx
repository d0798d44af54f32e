/*
 * Gathers the capture state, the availability, the user's preference and any local video of one
 * meeting, and turns them into a control and a picker element. The control opens the picker
 * through the same `onOpenChange` as the dialog, so it counts as opened by the user.
 */
import { useSyncController } from '../../media/capture/use-sync-controller.ts'
import { useMeetingMediaCaptureEnabled } from '../../media/preference/meeting-media-capture-enabled.ts'
import { useMeetingHasLocalVideo } from '../../media/storage/use-meeting-has-local-video.ts'
import type { VideoCaptureBinding } from '../../media/binding/use-meeting-media-capture-controller.ts'
import { useMeetingMediaPocAvailability } from '../../media/use-meeting-media-poc-availability.ts'
import { SourceQuestion } from './source-question.tsx'
import { useSourcePicker } from './use-source-picker.ts'
import { resolveVideoAction } from './video-action.tsx'

/** What a live recording shows of its video: a control and the dialog that it opens. Nothing where video is not available. */
export function useVideoControl(meetingId: string, video: VideoCaptureBinding) {
  const { controller } = video
  const capture = useSyncController(controller)
  const isAvailable = useMeetingMediaPocAvailability()
  const isEnabled = useMeetingMediaCaptureEnabled()
  // Anything but a plain `true` counts as no local video.
  const hasLocalVideo = useMeetingHasLocalVideo(meetingId) === true
  const { isOpen, onOpenChange, ...picker } = useSourcePicker({ meetingId, video, isWanted: isAvailable && isEnabled, hasLocalVideo })
  // Stands after the hooks, which have to run in the same order at every render. Until then
  // `isWanted` is false and keeps the picker shut.
  if (!isAvailable) return {}
  return {
    action: resolveVideoAction({ capture, hasLocalVideo, isEnabled, openPicker: () => onOpenChange(true) }),
    picker: (
      <SourceQuestion
        meetingId={meetingId}
        controller={controller}
        isComing={video.willAskForSource}
        open={isOpen}
        onOpenChange={onOpenChange}
        {...picker}
      />
    )
  }
}
