/** @unbuilt Only holds the place of the dock. */

interface DockProps {
  /** Told how many pixels the dock covers at the bottom of the workspace. */
  onBottomInsetChange(height: number): void
}

/** The recording's controls and the chat, over the bottom of every page. */
export function Dock(_props: DockProps) {
  return null
}
