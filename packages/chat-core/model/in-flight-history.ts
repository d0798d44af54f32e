import { ChatDataPartType, type UIMessage } from './messages.ts'
import type { BackendChatMessage } from './stored-messages.ts'
import { isToolUIPart } from './tool-parts.ts'
import { transformMessages, type TransformedMessages } from './transform-messages.ts'

export function endsWithAssistantRow(rows: readonly BackendChatMessage[]): boolean {
  return rows.at(-1)?.role === 'assistant'
}

export function stripInFlightAssistant(rows: readonly BackendChatMessage[]): readonly BackendChatMessage[] {
  return endsWithAssistantRow(rows) ? rows.slice(0, -1) : rows
}

/** The last row as a message, when it is the assistant's. */
export function trailingReply(rows: readonly BackendChatMessage[]): UIMessage | undefined {
  return endsWithAssistantRow(rows) ? transformMessages(rows.slice(-1)).messages[0] : undefined
}

/** What stays on screen of a running reply until the room has sent it again: its tool calls and what it asks of the user. */
export function retainInFlightAssistantState(message: UIMessage | undefined): UIMessage | undefined {
  const parts = message?.parts.filter(
    (part) => isToolUIPart(part) || part.type === ChatDataPartType.ToolApprovalsData || part.type === ChatDataPartType.DeferredToolRequest
  )
  return message && parts?.length ? { ...message, parts } : undefined
}

/** The history of a chat whose reply is still running. The room sends that reply from its start, so its text is left out. */
export function transformInFlightMessages(rows: readonly BackendChatMessage[]): TransformedMessages {
  const history = transformMessages(stripInFlightAssistant(rows))
  const retained = retainInFlightAssistantState(trailingReply(rows))
  return retained ? { ...history, messages: [...history.messages, retained] } : history
}
