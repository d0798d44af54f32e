import type { ConversationEligibility, EligibleConversation } from '#shared/texts/conversations.ts'
import { normalizeImportHandle } from '#shared/texts/handles.ts'

const SYNCED_ONLY_CHAT_ID_PREFIX = 'synced:'

/** The handle under which a row's chat is turned on in the policy. */
export function rowSyncHandle(
  { participantHandle }: EligibleConversation,
  eligibility: ConversationEligibility | undefined
): string | null {
  return eligibility?.normalizedHandle || (participantHandle ? normalizeImportHandle(participantHandle) : null)
}

/** Rows for the chats that are on though this Mac doesn't list them: they, too, have to be seen and turned off. */
export function syncedOnlyRows({
  syncedHandles,
  listedHandles
}: {
  syncedHandles: Iterable<string>
  listedHandles: ReadonlySet<string>
}): EligibleConversation[] {
  return [...syncedHandles]
    .filter((handle) => !listedHandles.has(handle))
    .map((handle) => ({
      chatId: SYNCED_ONLY_CHAT_ID_PREFIX + handle,
      participantHandle: handle,
      displayName: null,
      lastMessageAt: null,
      unreadCount: 0
    }))
}

export function isSyncedOnlyRow({ chatId }: EligibleConversation): boolean {
  return chatId.startsWith(SYNCED_ONLY_CHAT_ID_PREFIX)
}
