/** @unbuilt Only holds the place of meeting video. */

/** Whether meetings can be recorded as video, as settled with the main process. */
export function useMeetingMediaPocAvailability(): boolean {
  return false
}
