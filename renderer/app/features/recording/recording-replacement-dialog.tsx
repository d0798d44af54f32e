/** @unbuilt Only holds the place of the recording. */

/** Asks before a recording takes the place of a running one. */
export function RecordingReplacementDialog() {
  return null
}
