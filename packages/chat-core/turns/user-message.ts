import { convertToModelMessages } from 'ai'
import { optionalString, withAnnotationContentParts, type UIMessage, type UserMessageFrame } from '../model/index.ts'

/** Names a request, and with it the stream that answers it. */
export function createMessageRequestId(): string {
  return `${Date.now()}-${Math.random().toString(36).slice(2)}`
}

/** The newest message in the form in which it is sent. The backend holds the earlier ones. */
export function convertLastMessage(messages: UIMessage[]): ReturnType<typeof convertToModelMessages> {
  return convertToModelMessages(messages.slice(-1))
}

export type PagePayload = Pick<UserMessageFrame['payload'], 'application_context' | 'application_bindings'>

/** The frame that asks a chat room for a reply to the newest message. */
export async function userMessageFrame(
  messages: UIMessage[],
  { chatId, requestId, pageContext, source }: { chatId: string; requestId: string; pageContext: PagePayload; source: unknown }
): Promise<UserMessageFrame> {
  const prepared = withAnnotationContentParts(await convertLastMessage(messages), messages.at(-1) ?? { parts: [] })
  const chat_source = optionalString(source) ?? undefined
  return {
    type: 'user_message',
    payload: { chat_id: chatId, messages: prepared, ...pageContext, message_request_id: requestId, chat_source }
  }
}
