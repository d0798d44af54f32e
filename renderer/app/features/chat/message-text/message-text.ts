import type { UIMessage } from '#packages/chat-core/model/index.ts'

/** What a message says, without its steps and cards. */
export function extractPlainText(message: Pick<UIMessage, 'parts'> | undefined, separator = ''): string {
  return (message?.parts ?? []).flatMap((part) => (part.type === 'text' ? part.text : [])).join(separator)
}

/** What the user has asked, the oldest first. */
export function questionsIn(messages: readonly UIMessage[]): string[] {
  return messages.filter(({ role }) => role === 'user').map((message) => extractPlainText(message))
}
