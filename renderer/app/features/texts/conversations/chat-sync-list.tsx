/*
 * Draws the list of conversations from the model that its caller passes in, keeping no state of
 * its own. The model's rows, two buttons and the notes are laid out as one flat array of entries,
 * which LongList then draws in part. Typing in the search field goes back to the model, whose next
 * render brings the filtered rows. Turning a chat on runs from ChatRow through the model's policy
 * calls, and ends with the caller being told if earlier messages were asked for.
 */
import { ChevronDown, ChevronRight, Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, Input, useLatestCallback } from '#packages/ui/index.ts'
import type { EligibleConversation } from '#shared/texts/conversations.ts'
import type { HistoryMode } from '#shared/texts/sync-policy.ts'
import { useRelativeTime } from '../../../base/time/use-relative-time.ts'
import type { ReachableConversation } from '../history/import-requests.ts'
import { plural } from '../plural.ts'
import { ChatRow, type ChatSelection } from './chat-row.tsx'
import { LongList, type ListEntry } from './long-list.tsx'
import { isSyncedOnlyRow } from './synced-rows.ts'
import type { ChatSyncListModel } from './use-chat-sync-list.ts'

interface ChatSyncListProps {
  model: ChatSyncListModel
  /** Puts a check box on every listed row. */
  selection?: ChatSelection
  toolbar?: ReactNode
  isLocked?: boolean
  /** A chat was turned on with its earlier messages, which now have to be imported. */
  onChatTurnedOn: (conversation: ReachableConversation) => void
}

/** The conversations of this Mac, each with the switch of its sync. */
export function ChatSyncList({ model, selection, toolbar, isLocked = false, onChatTurnedOn }: ChatSyncListProps) {
  const { isEmpty, search, withoutContactConversations: withoutContact, showWithoutContact } = model
  const now = useRelativeTime()
  // The caller is told when the backend has answered, and has to go by how things stand then.
  const tellTurnedOn = useLatestCallback(onChatTurnedOn)
  // Rows without a contact are part of visibleConversations, so a search that matches just those
  // gives no note: the button of their group appears instead, even while the group is closed.
  const hasNoMatch = !isEmpty && model.visibleConversations.length === 0 && model.visibleSyncedOnly.length === 0

  function entryOf(row: EligibleConversation): ListEntry {
    async function turnOn(participantHandle: string, historyMode: HistoryMode): Promise<void> {
      // The verdict decides whether an exclusion has to be lifted too. With no verdict yet, both
      // values are undefined and the chat is simply turned on.
      const { reason, contactId } = model.eligibilityByChatId.get(row.chatId) ?? {}
      await model.chatSync.enable(participantHandle, historyMode)
      // Last, so that the contact stays excluded if the chat can't be turned on.
      if (reason === 'excluded_by_owner' && contactId) await model.chatSync.stopExcluding(contactId)
      // A rejection above ends the function before this line, so no import is announced for a
      // failed change. The handle that was turned on replaces the row's own, which may be null.
      // Synced-only rows are left out because their chat id is made up and stands for no
      // conversation listed here.
      if (historyMode === 'include_earlier' && !isSyncedOnlyRow(row)) tellTurnedOn({ ...row, participantHandle })
    }
    return {
      key: row.chatId,
      content: <ChatRow row={row} model={model} selection={selection} isLocked={isLocked} now={now} onEnable={turnOn} />
    }
  }

  // The order here is the order on the screen. Conditions that don't hold leave false in the
  // array, which the filter removes, so LongList counts real entries alone.
  const entries = [
    ...[...model.primaryConversations, ...model.visibleSyncedOnly].map(entryOf),
    withoutContact.length > 0 && { key: 'without contact', content: <WithoutContactButton model={model} /> },
    ...(showWithoutContact ? withoutContact.map(entryOf) : []),
    model.hasMore && { key: 'more', content: <LoadMoreButton model={model} /> },
    isEmpty && note('No eligible one-to-one conversations found.'),
    hasNoMatch && note(`No conversations match “${search.trim()}”.`)
  ].filter((entry) => entry !== false)

  return (
    <div className="flex flex-col gap-2">
      {!isEmpty && (
        <>
          <Input
            type="search"
            clearable
            className="[&::-webkit-search-cancel-button]:hidden"
            aria-label="Search conversations"
            placeholder="Search by name, phone, or email"
            prefixIcon={<Search aria-hidden className="size-4" />}
            value={search}
            onChange={({ target }) => model.setSearch(target.value)}
          />
          {toolbar}
        </>
      )}
      <LongList label="Conversations" entries={entries} search={search} />
    </div>
  )
}

/**
 * The number counts the rows that match the current search, and changes as the user types.
 */
function WithoutContactButton({ model }: { model: ChatSyncListModel }) {
  const { showWithoutContact } = model
  return (
    <div className="bg-secondary px-3 py-1">
      <Button variant="text" size="sm" aria-expanded={showWithoutContact} onClick={() => model.setShowWithoutContact(!showWithoutContact)}>
        {showWithoutContact ? <ChevronDown aria-hidden /> : <ChevronRight aria-hidden />}
        {plural(model.withoutContactConversations.length, 'conversation')} without a CRM contact
      </Button>
    </div>
  )
}

/**
 * It stays in the list during a search, which looks through loaded conversations only: another
 * page can bring further matches.
 */
function LoadMoreButton({ model }: { model: ChatSyncListModel }) {
  return (
    <div className="py-1 text-center">
      <Button variant="text" size="sm" isLoading={model.isLoadingMore} onClick={model.loadMore}>
        Load more
      </Button>
    </div>
  )
}

/**
 * Both notes share one key. That works because hasNoMatch requires a list that isn't empty, so the
 * two can't appear together.
 */
function note(text: string): ListEntry {
  return { key: 'note', content: <p className="px-3 py-6 text-center text-table-cell text-secondary wrap-anywhere">{text}</p> }
}
