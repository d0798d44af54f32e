/** @unbuilt Only holds the place of meeting video. */

/** Settles with the main process whether meetings can be recorded as video. */
export function useMeetingMediaPocAvailability(): void {}
