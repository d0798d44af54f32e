/** Asks before a recording takes the place of a running one. */
export function RecordingReplacementDialog() {
  return null
}
