/** Starts a note or a meeting from the top bar. */
export function TopBarMeetingAction() {
  return null
}
