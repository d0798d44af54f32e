/** @unbuilt Only holds the place of the upload of meeting video. */

import { refuseCalls } from '../core/channels/refuse-calls.ts'

export function registerMeetingVideoUploadHandlers(): void {
  refuseCalls('meeting-video-upload')
}
