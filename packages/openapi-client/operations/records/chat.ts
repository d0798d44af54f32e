export interface CreateChatBody {
  /** The meeting for which the chat is opened. */
  origin_resource?: { type: 'meeting'; id: string }
  /** The id that the page has picked for the new chat. */
  chat_id?: string
}

export interface Chat {
  id: string
  title?: string | null
  created_at?: string | null
  updated_at?: string | null
  last_messaged_at?: string | null
  starred?: boolean | null
  origin_resource_type?: string | null
  origin_resource_id?: string | null
}

export interface ChatSearchResult {
  id: string
  title?: string | null
  timestamp?: string | null
  /** The message in which the text was found. */
  message?: string | null
}

export type UpdateChatBody = { status: 'read' } | { title: string } | { starred: boolean }

/** A message as the backend keeps it; the chat engine reads it piece by piece. */
export type StoredMessage = Record<string, unknown>

export interface StoredFile {
  name: string
  is_directory: boolean
}

export interface FeedbackBody {
  entity_id: string
  entity_type: 'CHAT_MESSAGE'
  is_positive: boolean
}
