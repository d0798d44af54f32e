/** @unbuilt Only holds the place of the recording. */

/** Shows a running recording in the top bar while another page is open. */
export function TopActiveRecordingBanner() {
  return null
}
