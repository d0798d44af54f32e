/** @unbuilt Only holds the place of the recording. */

/** Tells the main process how the user wants meetings to be recorded. */
export function useRecordingPreferenceSync(): void {}
