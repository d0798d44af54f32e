/** @unbuilt Only holds the place of meeting video. */

/** Keeps the page's copy of whether meetings are recorded as video equal to the main process's, once that knows whether it syncs. */
export function useMeetingVideoRecordingCache(_syncFlagApplied: boolean): void {}
