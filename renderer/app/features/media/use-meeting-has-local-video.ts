/** @unbuilt Only holds the place of meeting video. */

/** Whether this device has a video of the meeting; undefined until that is known. */
export function useMeetingHasLocalVideo(_meetingId: string): boolean | undefined {
  return false
}
