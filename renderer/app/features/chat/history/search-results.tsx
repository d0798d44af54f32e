/*
 * Draws the outcome of a chat search as a spinner, a text for no results, or rows with the match
 * highlighted in title and message. A picked row hands its id and title to the caller. The failure
 * comes below the rows, because titles matched on this device can be there although the backend's
 * search failed.
 */
import { AnnouncedText, cn } from '#packages/ui/index.ts'
import { HighlightedText } from '../../../base/lists/highlighted-text.tsx'
import { SIDEBAR_ROW } from '../../../base/navigation/sidebar-row.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { ConversationSpinner } from '../instance/load-states.tsx'
import { formatRelativeDate } from '../lists/chat-dates.ts'
import type { ChatHistoryRowProps } from '../lists/chat-history-row.tsx'
import { LoadFailure } from '../surface/load-failure.tsx'
import { extractSearchExcerpt } from './search-excerpt.ts'
import type { useChatSearch } from './use-chat-search.ts'

export function SearchResults({ search, onSelect }: { search: ReturnType<typeof useChatSearch> } & Pick<ChatHistoryRowProps, 'onSelect'>) {
  const { query, results, isSearching, isError, refetch } = search
  // Selects the id alone, so that other changes in the store do not draw the results again.
  const activeChatId = useChatInstanceStore((chats) => selectActiveInstance(chats)?.chatId)
  // Comes first, so that the results of the previous words are not shown under the new ones.
  if (isSearching) return <ConversationSpinner />
  // A failure without rows passes this by and shows only its own text.
  if (!isError && results.length === 0) {
    return (
      <p className="m-auto text-table-cell text-secondary">
        <AnnouncedText>No results found</AnnouncedText>
      </p>
    )
  }
  // Results matched by title on this device carry no message and so no excerpt. In a message of
  // 500 characters with "price" at 300, the excerpt runs from 260 to 465.
  return (
    <>
      {results.map(({ id, title, timestamp, message }) => (
        <button
          key={id}
          type="button"
          data-active={id === activeChatId}
          className={cn(SIDEBAR_ROW, 'mt-1 shrink-0 flex-col items-stretch gap-0.5 py-1.5 text-left')}
          onClick={() => onSelect(id, title)}
        >
          <span className="flex items-center justify-between gap-2">
            <span className="truncate">
              <HighlightedText text={title || 'Untitled chat'} query={query} />
            </span>
            <span className="text-caption text-secondary">{formatRelativeDate(timestamp ?? '')}</span>
          </span>
          {message && (
            <span className="line-clamp-3 text-caption wrap-anywhere text-secondary">
              <HighlightedText text={extractSearchExcerpt(message, query)} query={query} />
            </span>
          )}
        </button>
      ))}
      {isError && <LoadFailure text="Search failed" retry={refetch} />}
    </>
  )
}
