/*
 * Gathers everything the chat list shows into one model. The listing comes first; its rows are
 * checked by the backend, and the verdicts give the handles and contact ids from which the
 * synced-only rows and the names follow. Search and grouping work on the joined result at the end.
 * Because each source answers in its own time, the model is usable with parts still missing, and
 * is worked out anew on each render.
 */
import { useState } from 'react'
import type { ConversationEligibility, EligibleConversation } from '#shared/texts/conversations.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useConnectionId } from '../connection/use-connection-status.ts'
import { buildImportStatusByHandle, sortNotYetImportedFirst } from '../history/import-status.ts'
import { useHistoryImports } from '../history/use-history-imports.ts'
import { useContactDisplayNames } from '../policy/record-names.ts'
import { useChatSync } from '../policy/use-chat-sync.ts'
import { matchesConversationSearch } from './conversation-labels.ts'
import { splitByCrmMatch } from './eligibility.ts'
import { rowSyncHandle, syncedOnlyRows } from './synced-rows.ts'
import { useConversationEligibility } from './use-conversation-eligibility.ts'
import { useEligibleConversations } from './use-eligible-conversations.ts'

export type ChatSyncListModel = ReturnType<typeof useChatSyncList>

/** Joins this Mac's conversations with the backend's verdicts, the policy, the past imports and the contacts' names. */
export function useChatSyncList({ enabled, extraContactIds = [] }: { enabled: boolean; extraContactIds?: readonly string[] }) {
  const [search, setSearch] = useState('')
  const [showWithoutContact, setShowWithoutContact] = useState(false)
  const connectionId = useConnectionId()
  const chatSync = useChatSync(enabled ? connectionId : undefined)
  const listing = useEligibleConversations({ enabled })
  const imports = useHistoryImports({ enabled }).data ?? []
  // What an earlier visit has left in the cache is not checked again before somebody asks for the list.
  const listResult = enabled ? listing.firstPage : undefined
  // Until the first page is there the rows are empty, and isEmpty is true as well. The listResult
  // in the model tells waiting from having no conversations.
  const listedRows = listResult ? listing.conversations : []
  const importStatusByHandle = buildImportStatusByHandle(imports, listedRows)
  // This order is for display; the check below takes listedRows.
  const conversations = sortNotYetImportedFirst(listedRows, importStatusByHandle)

  // In the order of Messages: each import changes that on the screen, which would have all of them checked again.
  const listed = useConversationEligibility(listedRows)
  const listedByChatId = byChatId(listed.data)
  // Before its verdict arrives, a row counts by its own normalized handle. Rows with no handle at
  // all add nothing.
  const listedHandles = new Set(conversations.flatMap((row) => rowSyncHandle(row, listedByChatId.get(row.chatId)) ?? []))
  // Waits for the listing, or every synced chat would look unlisted. If a and b are synced and
  // only a is listed, b gets a row. A chat on a page not loaded yet has such a row until that page
  // arrives.
  const syncedOnly = listResult ? syncedOnlyRows({ syncedHandles: chatSync.syncedHandles, listedHandles }) : []
  // A query of its own, so that a chat turned on or off elsewhere doesn't have the whole listing
  // checked again.
  const unlisted = useConversationEligibility(syncedOnly)
  // Stays undefined until one of the two checks has answered, which keeps "no verdicts yet" apart
  // from an empty result.
  const eligibilityResults = (listed.data ?? unlisted.data) && [...(listed.data ?? []), ...(unlisted.data ?? [])]
  const eligibilityByChatId = byChatId(eligibilityResults)

  const contactIds = eligibilityResults?.flatMap(({ contactId }) => contactId ?? []) ?? []
  // Several chats can lead to the same contact, so the ids are made unique before the names are
  // asked for.
  const contactNames = useContactDisplayNames([...new Set([...contactIds, ...extraContactIds])])
  const contactNameFor = (chatId: string) => contactNames.get(eligibilityByChatId.get(chatId)?.contactId ?? '')
  const syncHandleFor = (row: EligibleConversation) => rowSyncHandle(row, eligibilityByChatId.get(row.chatId))
  // Names take part in the search, so a row can begin to match when its contact's name arrives.
  const matchesSearch = (row: EligibleConversation) => matchesConversationSearch(row, search, contactNameFor(row.chatId))
  const visibleConversations = conversations.filter(matchesSearch)

  return {
    connectionId,
    listResult,
    isFetching: listing.isFetching,
    isError: listing.isError,
    refetch: () => detach(listing.refetch(), 'list the conversations again'),
    hasMore: listing.hasMore,
    isLoadingMore: listing.isLoadingMore,
    loadMore: () => detach(listing.loadMore(), 'list more conversations'),
    conversations,
    isEmpty: conversations.length === 0 && syncedOnly.length === 0,
    eligibilityResults,
    eligibilityByChatId,
    isCheckingEligibility: listed.isFetching,
    // Repeats the check of the listed conversations; the synced-only rows have their own query,
    // which this leaves alone.
    refetchEligibility: () => detach(listed.refetch(), 'check the conversations again'),
    importStatusByHandle,
    contactNames,
    contactNameFor,
    chatSync,
    syncHandleFor,
    isOn(row: EligibleConversation): boolean {
      const eligibility = eligibilityByChatId.get(row.chatId)
      // Without the policy the verdict tells as much: a chat that syncs must not read "Off", nor one "On" whose contact is excluded.
      if (!chatSync.isReady || eligibility?.reason === 'excluded_by_owner') return eligibility?.eligible === true
      // The policy keeps normalized handles, so the row is looked up by its sync handle and not by
      // the one it displays.
      return chatSync.syncedHandles.has(syncHandleFor(row) ?? '')
    },
    search,
    setSearch,
    visibleConversations,
    ...splitByCrmMatch(visibleConversations, eligibilityByChatId),
    visibleSyncedOnly: syncedOnly.filter(matchesSearch),
    showWithoutContact,
    setShowWithoutContact
  }
}

/**
 * Without results the map is empty, so callers can look up a chat at any time and get undefined.
 */
function byChatId(results: ConversationEligibility[] = []): Map<string, ConversationEligibility> {
  return new Map(results.map((result) => [result.chatId, result]))
}
