/*
 * Maps chats to rows in the order given, with the time of each as text.
 */
import type { Chat } from '#packages/openapi-client/operations/index.ts'
import { formatRelativeDate, getChatTimestamp } from './chat-dates.ts'
import { ChatHistoryRow, type ChatHistoryRowProps } from './chat-history-row.tsx'

interface ChatRowsProps extends Pick<ChatHistoryRowProps, 'onSelect' | 'density'> {
  chats: Chat[]
  formatDate?: (timestamp: string) => string
}

/**
 * Returns bare rows with no element around them, so the caller supplies the box and its scrolling.
 * A chat without a time passes '' to formatDate.
 */
export function ChatRows({ chats, formatDate = formatRelativeDate, ...row }: ChatRowsProps) {
  return chats.map((chat) => (
    <ChatHistoryRow
      key={chat.id}
      {...row}
      chatId={chat.id}
      title={chat.title}
      isStarred={!!chat.starred}
      dateText={formatDate(getChatTimestamp(chat))}
    />
  ))
}
