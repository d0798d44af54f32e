import { isSamePerson, normalizeImportHandle } from '#shared/texts/handles.ts'
import type { HistoryMode, OwnerSyncPolicy } from '#shared/texts/sync-policy.ts'
import { accountMap } from '../account.ts'

type SyncedChat = OwnerSyncPolicy['synced_chats'][number]

const INCLUDE_EARLIER = 'include_earlier'

/** For each chat that was turned on at this Mac: when that was, or that its earlier messages are included. */
const newOnlyChats = accountMap('imessage.new_only_chats')

/**
 * The time from which a chat's messages may leave this Mac, or null for all of them. A chat that was turned on elsewhere
 * counts from then; one that syncs only automatically has no limit.
 */
export function getNewOnlyCutoff(handle: string, syncedChats: SyncedChat[]): Date | null {
  const stored = Object.entries(newOnlyChats.read()).find(([key]) => isSamePerson(key, handle))?.[1]
  if (stored === INCLUDE_EARLIER) return null
  return parseTime(stored) ?? parseTime(syncedChats.find((chat) => isSamePerson(chat.handle, handle))?.enabled_at)
}

export function isNewOnlyChat(handle: string, syncedChats: SyncedChat[]): boolean {
  return getNewOnlyCutoff(handle, syncedChats) !== null
}

export async function enableChatWithHistoryMode(choice: {
  mode: HistoryMode
  handle: string
  enable: () => Promise<OwnerSyncPolicy>
}): Promise<OwnerSyncPolicy> {
  const enabledAtOnThisMac = new Date()
  const policy = await choice.enable()
  recordHistoryModeAfterEnable(choice.handle, policy, choice.mode === 'new_only' ? enabledAtOnThisMac.toISOString() : INCLUDE_EARLIER)
  return policy
}

/** Forgets the chats that are no longer on. Only the observer of policies calls this: it never sees an overtaken one. */
export function pruneNewOnlyChats({ synced_chats: syncedChats }: OwnerSyncPolicy): void {
  const entries = Object.entries(newOnlyChats.read())
  // Nearly all are spelled alike; comparing each with each takes long among hundreds.
  const synced = new Set(syncedChats.map((chat) => normalizeImportHandle(chat.handle)))
  const kept = entries.filter(([handle]) => synced.has(handle) || syncedChats.some((chat) => isSamePerson(chat.handle, handle)))
  if (kept.length !== entries.length) newOnlyChats.write(Object.fromEntries(kept))
}

function recordHistoryModeAfterEnable(handle: string, policy: OwnerSyncPolicy, mark: string): void {
  const entries = Object.entries(newOnlyChats.read()).filter(([key]) => !isSamePerson(key, handle))
  const chat = enabledChat(handle, policy)
  if (chat) entries.push([normalizeImportHandle(chat.handle), mark])
  newOnlyChats.write(Object.fromEntries(entries))
}

/** The backend may spell the handle in a way that is not recognised here; the chat just turned on is then the latest. */
function enabledChat(handle: string, { synced_chats: syncedChats }: OwnerSyncPolicy): SyncedChat | undefined {
  const matching = syncedChats.filter((chat) => isSamePerson(chat.handle, handle))
  if (matching.length === 1) return matching[0]
  return syncedChats.toSorted((a, b) => Date.parse(b.enabled_at) - Date.parse(a.enabled_at))[0]
}

function parseTime(text: unknown): Date | null {
  return typeof text === 'string' && !Number.isNaN(Date.parse(text)) ? new Date(text) : null
}
