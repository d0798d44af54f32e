/** @unbuilt Only holds the place of text sync. */

/** Invites the user to set up the sync of their texts. */
export function ImessageSetupPrompt() {
  return null
}

/** Asks, with a card each, about new text conversations that could be synced. */
export function SyncChatPromptCards() {
  return null
}
