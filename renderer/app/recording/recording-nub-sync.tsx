/** Does what the user chose on the floating recording nub. */
export function RecordingNubSync() {
  return null
}
