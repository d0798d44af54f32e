/*
 * Reports what happens in the chat as events: each function hands `reportEvent` a subject, an
 * action and properties. They return nothing and keep no state. Full chats and meeting questions
 * share the 'sent' event and are told apart by `chat_mode`.
 */
import { reportEvent } from '#packages/openapi-client/index.ts'

export function trackMessageSent(chatId: string | null): void {
  // A chat that has no id yet goes out as 'new', so `chat_id` is a string in either case.
  reportEvent('ask_kiroa_message', 'sent', { chat_id: chatId ?? 'new', is_new_chat: !chatId, chat_mode: 'full_chat' })
}

export function trackMeetingQAMessageSent({ hasPersistedSession }: { hasPersistedSession: boolean }): void {
  reportEvent('ask_kiroa_message', 'sent', { is_new_chat: !hasPersistedSession, chat_mode: 'meeting_qa' })
}

export function trackResponseCompleted(properties: {
  chat_id?: string
  chat_mode: 'full_chat' | 'meeting_qa'
  message_count: number
  total_response_time_ms: number
  time_to_first_token_ms?: number
  success: boolean
}): void {
  reportEvent('ask_kiroa_response', 'completed', properties)
}

export function trackMeetingQAHandedOff(properties: { outcome: 'opened' | 'rejected' | 'failed' }): void {
  reportEvent('ask_kiroa_meeting_qa', 'handed_off', properties)
}

export function trackHistorySearched(resultCount: number): void {
  reportEvent('ask_kiroa_chat_history', 'searched', { result_count_bucket: bucketHistoryResultCount(resultCount) })
}

/**
 * Sends a range in place of the exact number: 5 gives '1-5', 20 gives '6-20' and 21 gives '20+'.
 * The checks must stay in rising order, as each relies on the smaller counts being gone.
 */
function bucketHistoryResultCount(count: number): string {
  if (count === 0) return '0'
  if (count <= 5) return '1-5'
  return count <= 20 ? '6-20' : '20+'
}

export function trackChatSelected(properties: { chat_id: string }): void {
  reportEvent('ask_kiroa_chat', 'selected', properties)
}

export function trackEntityLinkClicked(
  properties: { route_kind: 'local'; target: string } | { route_kind: 'remote'; entity_type: string }
): void {
  reportEvent('ask_kiroa_entity_link', 'clicked', properties)
}

export function trackCanvasOpened(properties: { chat_id: string; message_id?: string }): void {
  // `source` stands after the spread, so no property of the caller can replace it.
  reportEvent('ask_kiroa_canvas', 'opened', { ...properties, source: 'tool_card' })
}

export function trackMessageVoted(properties: { message_id: string; rating: 'positive' | 'negative' | 'cleared' }): void {
  reportEvent('ask_kiroa_message', 'voted', properties)
}
