/*
 * Draws the scrolling column of messages, one bubble for each, and tells each bubble whether it is
 * streaming and whether it is the latest answer. The scroll position is left to `useListPosition`,
 * which works through the two references attached here.
 */
import { memo } from 'react'
import type { UIMessage } from '#packages/chat-core/model/index.ts'
import { cn } from '#packages/ui/index.ts'
import { DOCK_MAX_WIDTH_CLASS } from '../../dock-state/dock-layout.ts'
import { ChatMessageBubble } from './chat-message-bubble.tsx'
import type { RatingChange } from './use-chat-message-rating.ts'
import { useListPosition } from './use-list-position.ts'

interface ChatMessageListProps {
  messages: UIMessage[]
  chatId?: string | null
  scrollToLatestOnMount?: boolean
  isStreaming: boolean
  isCompacting?: boolean
  /**
   * Ratings known beforehand, by message id. A message without an entry starts unrated.
   */
  feedbackByMessageId?: Readonly<Record<string, string | undefined>>
  onRatingChange?: RatingChange
}

/** The conversation. It does not follow an answer as it streams: the answer grows into the room under its question. */
export const ChatMessageList = memo(function ChatMessageList({
  messages,
  chatId = null,
  scrollToLatestOnMount = false,
  isStreaming,
  isCompacting = false,
  feedbackByMessageId,
  onRatingChange
}: ChatMessageListProps) {
  const { container, end } = useListPosition(messages, scrollToLatestOnMount)
  // A question sent after an answer does not take this place from it. The bubbles are compared
  // with it by identity, so it must come from the same array.
  const latestAnswer = messages.findLast(({ role }) => role !== 'user')
  // The empty block at the bottom lets the last question scroll up to the top before its answer
  // has any height: in a list 600px high it takes 520px. The `end` mark stands before that block,
  // so that opening at the end shows the last messages and not the empty room.
  return (
    <div
      ref={container}
      data-testid="chat-messages"
      className="relative size-full min-h-0 flex-1 overflow-y-auto [scrollbar-gutter:stable_both-edges] [&::-webkit-scrollbar-track]:bg-transparent"
    >
      <div className={cn('mx-auto flex flex-col gap-4 px-4 pt-2 pb-9', DOCK_MAX_WIDTH_CLASS)}>
        {messages.map((message) => (
          <ChatMessageBubble
            key={message.id}
            message={message}
            chatId={chatId}
            isStreaming={isStreaming && message === messages.at(-1)}
            isCompacting={isCompacting}
            isLatestAnswer={message === latestAnswer}
            initialRating={feedbackByMessageId?.[message.id]}
            onRatingChange={onRatingChange}
          />
        ))}
      </div>
      <div ref={end} aria-hidden />
      <div aria-hidden className="h-[calc(100%-80px)]" />
    </div>
  )
})
