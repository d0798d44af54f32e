import { randomUUID } from 'node:crypto'
import { posix } from 'node:path'
import { isTextContent } from '#packages/chat-core/model/index.ts'
import type { Records } from '../storage/records.ts'
import type { ChatMessageRecord, ChatRecord } from './chat-records.ts'

const TITLE_LENGTH = 60

export function addChat(records: Records, userId: string, fields: Partial<ChatRecord> = {}): ChatRecord {
  const now = new Date().toISOString()
  return records.of('chat').put({
    id: randomUUID(),
    user_id: userId,
    title: null,
    created_at: now,
    updated_at: now,
    last_messaged_at: now,
    starred: false,
    status: 'read',
    origin_resource_type: null,
    origin_resource_id: null,
    ...fields
  })
}

/** A message that is not stored yet. */
export function newMessage(
  conversationId: string,
  role: ChatMessageRecord['role'],
  fields: Partial<ChatMessageRecord> = {}
): ChatMessageRecord {
  const empty = { content: [], citations: [], source_citations: [], feedback: null }
  return { id: randomUUID(), conversation_id: conversationId, role, created_at: new Date().toISOString(), ...empty, ...fields }
}

/** The messages of a chat or an agent session, oldest first. */
export function messagesOf(records: Records, conversationId: string): ChatMessageRecord[] {
  const messages = records.of('chat_message').all()
  return messages.filter(({ conversation_id }) => conversation_id === conversationId)
}

/** What a message says itself, without what its subagents said. */
export function textOf({ content }: ChatMessageRecord): string {
  return content.map((item) => (isTextContent(item) && !item.parent_id ? item.text : '')).join('')
}

/** A chat is named after its first question. */
export function titleFor(question: string): string | null {
  const line = question.trim().replaceAll(/\s+/g, ' ')
  return line.length <= TITLE_LENGTH ? line || null : `${line.slice(0, TITLE_LENGTH).replace(/ \S*$/, '')}…`
}

/** A path in a chat's output folder, with one "/" in front and none behind. It can't lead out of the folder. */
export function outputPath(path: string): string {
  return posix.resolve('/', path)
}
