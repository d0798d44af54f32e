/** @unbuilt Only holds the place of the assistant. */

/** Whether there is a chat to open. Without one the dock shows no way to it. */
export function isChatAvailable(): boolean {
  return false
}
