/** @unbuilt Only holds the place of the home page. */

/** Starts a note or a meeting from the top bar. */
export function TopBarMeetingAction() {
  return null
}
