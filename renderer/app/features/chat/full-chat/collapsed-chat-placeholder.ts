/*
 * Derives the collapsed composer's placeholder from the engine status and, during streaming, from
 * the latest meaningful part of the current turn.
 */
import { isToolUIPart, type ChatMessagePart, type UIMessage } from '#packages/chat-core/model/index.ts'
import type { ChatEngineStatus } from '../../chat-state/chat-instances.ts'

/** What the composer of the closed dock says the assistant is doing. */
export function getCollapsedChatPlaceholder(status: ChatEngineStatus, messages: UIMessage[]): string {
  if (status === 'submitted') return 'Thinking…'
  if (status !== 'streaming') return messages.length > 0 ? 'Continue chat' : 'Ask anything'
  // Without a user message the index is -1, so the slice starts at 0 and takes everything.
  const turn = messages.slice(messages.findLastIndex(({ role }) => role === 'user') + 1)
  const latest = turn.flatMap(({ parts }) => parts).findLast(isMeaningful)
  if (latest?.type === 'reasoning') return 'Thinking…'
  return latest?.type === 'text' ? 'Replying…' : 'Generating…'
}

/**
 * Blank text is skipped: after a tool call, a part holding only a line break still gives
 * 'Generating…'.
 */
function isMeaningful(part: ChatMessagePart): boolean {
  return part.type === 'text' || part.type === 'reasoning' ? /\S/.test(part.text) : isToolUIPart(part)
}
