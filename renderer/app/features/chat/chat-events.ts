import { reportEvent } from '#packages/openapi-client/index.ts'

export function trackMessageSent(chatId: string | null): void {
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
