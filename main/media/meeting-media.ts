/** @unbuilt Only holds the place of meeting video. */

import { refuseCalls } from '../core/channels/refuse-calls.ts'

export function registerMeetingMediaPocHandlers(): void {
  refuseCalls('meeting-media')
}

/** No source can be recorded yet. */
export function listMeetingMediaSourcesForPicker(): Promise<never[]> {
  return Promise.resolve([])
}

export function clearMeetingMediaRecordings(): void {}

export function finalizeMeetingMediaCapture(): Promise<void> {
  return Promise.resolve()
}

export function setTranscriptPositionProbe(_probe: (meetingId: string) => number | undefined): void {}

export function createMeetingMediaPreviewResponse(_request: Request): Promise<Response> {
  return Promise.resolve(new Response(null, { status: 404 }))
}
