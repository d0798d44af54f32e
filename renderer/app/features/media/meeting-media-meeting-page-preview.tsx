/** @unbuilt Only holds the place of meeting video. */

/** A meeting's recordings on this device and its video at the backend, above the notes. */
export function MeetingMediaMeetingPagePreview(_props: { meetingId: string; serverVideoUrl: string | null | undefined }) {
  return null
}
