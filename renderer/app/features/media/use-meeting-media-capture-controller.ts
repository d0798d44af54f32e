/** @unbuilt Only holds the place of meeting video. */

import type { MeetingMediaController, VideoCaptureState } from './meeting-media-controller.ts'

/** The video capture as it goes along with a recording. */
export interface VideoCaptureBinding {
  controller: MeetingMediaController
  /** A recording has just gone live, and the user should choose what to film. */
  windowPickerRequested: boolean
  clearWindowPickerRequest: () => void
  /** The user is not to be asked any more during this recording. */
  cancelPendingCapture: () => void
  /** Tells the nub that the question for a source is no longer open. */
  settleSourcePrompt: () => void
}

const IDLE: VideoCaptureState = {
  status: 'idle',
  windows: [],
  error: null,
  sourceKind: null,
  sourceName: null,
  sourceAppName: null,
  previewDataUrl: null
}

const refuse = () => Promise.reject(new Error('Meeting video is not available'))

const WITHOUT_VIDEO: VideoCaptureBinding = {
  controller: { getState: () => IDLE, subscribe: () => () => {}, refreshWindows: refuse, start: refuse, stop: async () => {} },
  windowPickerRequested: false,
  clearWindowPickerRequest() {},
  cancelPendingCapture() {},
  settleSourcePrompt() {}
}

export function useMeetingMediaCaptureController(_widgetState: { kind: string; meetingId?: string }): VideoCaptureBinding {
  return WITHOUT_VIDEO
}
