/** @unbuilt Only holds the place of text sync. */

/** Asks about new text conversations that could be synced. */
export function SyncChatPromptToasts() {
  return null
}
