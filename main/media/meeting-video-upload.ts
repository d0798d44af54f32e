import { refuseCalls } from '../core/channels/refuse-calls.ts'

export function registerMeetingVideoUploadHandlers(): void {
  refuseCalls('meeting-video-upload')
}
