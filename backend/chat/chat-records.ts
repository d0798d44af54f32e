import type { BackendContentItem, PageContext } from '#packages/chat-core/model/index.ts'

export interface ChatRecord {
  id: string
  user_id: string
  title: string | null
  created_at: string
  updated_at: string
  last_messaged_at: string
  starred: boolean
  status: 'read' | 'unread'
  origin_resource_type: 'meeting' | null
  origin_resource_id: string | null
}

/** One person's quick questions about one meeting. */
export interface AgentSessionRecord {
  id: string
  user_id: string
  meeting_id: string
}

export type ChatMessageRecord = {
  id: string
  /** The chat or the agent session. */
  conversation_id: string
  role: 'user' | 'assistant'
  created_at: string
  content: BackendContentItem[]
  citations: unknown[]
  source_citations: unknown[]
  feedback: 'positive' | 'negative' | null
  /** Of a question: the request that brought it, by which a repeat is known, and the page that it was asked on. */
  message_request_id?: string
  page?: PageContext | null
}

/** A file in a chat's output folder. Its id is the chat's, followed by the path. */
export interface ChatFileRecord {
  id: string
  chat_id: string
  path: string
  content: string
}
