/** Asks about new text conversations that could be synced. */
export function SyncChatPromptToasts() {
  return null
}
