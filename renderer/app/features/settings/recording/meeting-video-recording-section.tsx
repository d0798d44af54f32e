/** @unbuilt Only holds the place of meeting video. */

export function MeetingVideoRecordingSection() {
  return null
}
