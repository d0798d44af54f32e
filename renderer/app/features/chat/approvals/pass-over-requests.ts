import { getHitlRequests, isToolUIPart, type ChatMessagePart, type UIMessage } from '#packages/chat-core/model/index.ts'

/** A new question leaves behind the calls that waited for the user. They were not run, and must not go on looking as if they were running. */
export function passOverRequests(messages: UIMessage[]): UIMessage[] {
  const reply = messages.at(-1)
  const callIds = reply?.parts.flatMap(getHitlRequests).map(({ toolCallId }) => toolCallId) ?? []
  if (!reply || callIds.length === 0) return messages
  const passOver = (part: ChatMessagePart) =>
    isToolUIPart(part) && part.state === 'input-available' && callIds.includes(part.toolCallId)
      ? { ...part, state: 'output-denied' as const, approval: { id: part.toolCallId, approved: false as const } }
      : part
  return messages.with(-1, { ...reply, parts: reply.parts.map(passOver) })
}
