/** @unbuilt Only holds the place of the recording. */

/** Says that a running recording has heard nobody for a while. */
export function RecordingQuietBanner() {
  return null
}
