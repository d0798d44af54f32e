/*
 * Shows the pinned chats and the latest others in the sidebar, with a button to see more. The
 * height of the collapsed list is stored once it has loaded, and is held free at the next start
 * until the chats arrive.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { Button } from '#packages/ui/index.ts'
import { ChatHistoryLoadMore } from './chat-history-load-more.tsx'
import type { ChatHistoryRowProps } from './chat-history-row.tsx'
import { ChatRows } from './chat-rows.tsx'
import { noteRoomForChats, roomForChats } from './room-for-chats.ts'
import { usePinnedAndOtherChats } from './use-pinned-and-other-chats.ts'

const COLLAPSED_CHAT_COUNT = 5

/** Every pinned chat, then the latest few. */
export function SidebarChats({ onSelect }: Pick<ChatHistoryRowProps, 'onSelect'>) {
  const { list, pinned, unpinned, isLoading, isSuccess } = usePinnedAndOtherChats()
  const [isExpanded, setIsExpanded] = useState(false)
  // With 2 pinned and 9 others, 7 rows show at first and 11 when expanded. Pinned ones do not
  // count towards the five.
  const chats = [...pinned, ...(isExpanded ? unpinned : unpinned.slice(0, COLLAPSED_CHAT_COUNT))]

  const area = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // Measured before the browser paints, and only while collapsed, as the list starts collapsed
    // and an expanded height would reserve too much.
    if (isSuccess && !isExpanded) noteRoomForChats(area.current!.offsetHeight)
  }, [isSuccess, isExpanded, chats.length])

  if (isLoading) return <div style={{ height: roomForChats() }} />
  return (
    <div ref={area} className="flex min-h-0 flex-col pl-6" style={{ minHeight: isSuccess ? undefined : roomForChats() }}>
      <div className="flex max-h-64 flex-col gap-px overflow-y-auto">
        <ChatRows chats={chats} density="compact" onSelect={onSelect} />
        {isExpanded && <ChatHistoryLoadMore list={list} />}
      </div>
      {(isExpanded || list.hasNextPage || unpinned.length > COLLAPSED_CHAT_COUNT) && (
        <Button
          variant="ghost"
          size="sm"
          aria-expanded={isExpanded}
          className="self-start px-2 font-normal text-secondary"
          onClick={() => setIsExpanded(!isExpanded)}
        >
          {isExpanded ? 'Show less' : 'Show more'}
        </Button>
      )}
    </div>
  )
}
