/** @unbuilt Only holds the place of meeting video. */

import type { MeetingMediaController } from './meeting-media-controller.ts'

interface WindowCapturePickerDialogProps {
  meetingId: string
  controller: MeetingMediaController
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Lets the user choose the screen or window to record. */
export function WindowCapturePickerDialog(_props: WindowCapturePickerDialogProps) {
  return null
}
