/*
 * Words the name shown for a tool's approval request, from the tool's name and, for custom object
 * records, the object's.
 */
import { titleCaseFromSnake } from '../message-text/tool-text.ts'
import { CHAT_TOOLS } from '../tools/chat-tools.ts'

const CUSTOM_OBJECT_VERBS = new Map([
  ['create_custom_object_records', 'Create'],
  ['update_custom_object_records', 'Update']
])

/** The name under which a tool asks for approval. */
export function getDisplayName(toolName: string, objectDisplayName?: unknown): string {
  const verb = CUSTOM_OBJECT_VERBS.get(toolName)
  // Without a usable object name, these tools get a general name too.
  if (verb && typeof objectDisplayName === 'string' && objectDisplayName) return `${verb} ${objectDisplayName}`
  return CHAT_TOOLS.get(toolName)?.displayName ?? titleCaseFromSnake(toolName)
}
