/** @unbuilt Only holds the place of the recording. */

/** Does what the user chose on the floating recording nub. */
export function RecordingNubSync() {
  return null
}
