/** @unbuilt Only holds the place of the recording. */

/** Follows the recording that the main process runs, and saves what is said. */
export function useRecordingIpcListeners(): void {}
