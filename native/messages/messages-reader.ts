import { homedir } from 'node:os'
import { join } from 'node:path'
import { hostPlatform } from '../host/host-platform.ts'
import { fromMessagesMs, NANOSECONDS_PER_MS, ONE_TO_ONE_STYLE, toMessagesMs } from './messages-format.ts'
import { ReadOnlyFile, type BoundValues } from './read-only-file.ts'

export interface ChatActivity {
  /** Ends in ";-;" and the other person's handle. */
  chatId: string
  lastMessageAt: Date | null
}

/** A conversation between two people. */
export interface LocalChat extends ChatActivity {
  name: string | null
  unreadCount: number
  /** Messages keeps it out of its list. */
  isFiltered: boolean
  dropsIncomingMessages: boolean
}

export interface LocalMessage {
  id: string
  isFromMe: boolean
  createdAt: Date
  text: string | null
  /** Null on what the owner sent. */
  handle: string | null
}

/** One page of the chats, or all whose id or name holds a text. */
export type ChatQuery = { limit: number; offset?: number } | { search: string }

export interface MessageQuery {
  limit: number
  chatId?: string
  offset?: number
  /** Inclusive. */
  since?: Date
  excludeReactions?: boolean
}

export class MessagesReaderError extends Error {
  override readonly name = 'MessagesReaderError'
  readonly code: 'PLATFORM'

  constructor(code: 'PLATFORM', message: string) {
    super(message)
    this.code = code
  }
}

/** Where Messages keeps the user's conversations. An unpackaged build can be given another file. */
export function getDefaultDatabasePath(): string {
  if (hostPlatform() !== 'darwin') throw new MessagesReaderError('PLATFORM', 'Messages exists on macOS only')
  const chosen = process.env.BUILD_PACKAGED === 'true' ? undefined : process.env.KIROA_MESSAGES_DB
  return chosen || join(homedir(), 'Library', 'Messages', 'chat.db')
}

const NO_LIMIT = -1
/** Earlier than any message, and still within 64 bits as nanoseconds. */
const BEGINNING_MS = -9e12

const CHATS = `
  SELECT ROWID AS id, guid, display_name, is_filtered, is_blackholed,
    (SELECT max(message_date) FROM chat_message_join WHERE chat_id = chat.ROWID) / ${NANOSECONDS_PER_MS} AS last_ms
  FROM chat
  WHERE style = ${ONE_TO_ONE_STYLE}
    AND (:search = '' OR instr(lower(guid), lower(:search)) OR instr(lower(display_name), lower(:search)))
  ORDER BY last_ms DESC, id DESC LIMIT :limit OFFSET :offset`

const UNREAD_COUNTS = `
  SELECT chat_id, count(*) AS unread FROM message CROSS JOIN chat_message_join ON message_id = message.ROWID
  WHERE is_read = 0 AND is_from_me = 0 AND item_type = 0 GROUP BY chat_id`

const CHATS_WITH_UNREAD = `
  SELECT page.*, unread FROM (${CHATS}) AS page LEFT JOIN (${UNREAD_COUNTS}) ON chat_id = id ORDER BY last_ms DESC, id DESC`

const MESSAGE_FIELDS = `message.guid, is_from_me, date / ${NANOSECONDS_PER_MS} AS ms, text,
  (SELECT id FROM handle WHERE handle.ROWID = handle_id) AS handle`
// Other item types are notices, such as that somebody shares a location.
const IS_WANTED = 'item_type = 0 AND (:withReactions OR associated_message_type NOT BETWEEN 2000 AND 3999)'
const SINCE = `CAST(:sinceMs AS INTEGER) * ${NANOSECONDS_PER_MS}`

const ALL_MESSAGES = `
  SELECT ${MESSAGE_FIELDS} FROM message
  WHERE date >= ${SINCE} AND ${IS_WANTED}
  ORDER BY date DESC, message.ROWID DESC LIMIT :limit OFFSET :offset`

const MESSAGES_OF_CHAT = `
  SELECT ${MESSAGE_FIELDS} FROM chat_message_join CROSS JOIN message ON message.ROWID = message_id
  WHERE chat_id = (SELECT ROWID FROM chat WHERE guid = :chatId) AND message_date >= ${SINCE} AND ${IS_WANTED}
  ORDER BY message_date DESC, message_id DESC LIMIT :limit OFFSET :offset`

interface ChatRow {
  guid: string
  display_name: string | null
  is_filtered: number
  is_blackholed: number
  last_ms: number | null
}

interface MessageRow {
  guid: string
  is_from_me: number
  ms: number
  text: string | null
  handle: string | null
}

/** Reads the database of Messages, which goes on writing to it meanwhile. */
export class MessagesReader {
  readonly #file: ReadOnlyFile

  private constructor(file: ReadOnlyFile) {
    this.#file = file
  }

  static async open(path: string): Promise<MessagesReader> {
    return new MessagesReader(await ReadOnlyFile.open(path))
  }

  /** The one-to-one chats, the one with the latest message first. */
  async listChats(query: ChatQuery): Promise<LocalChat[]> {
    const rows = await this.#file.all<ChatRow & { unread: number | null }>(CHATS_WITH_UNREAD, valuesOf(query))
    return rows.map((row) => ({
      ...activityOf(row),
      name: row.display_name || null,
      unreadCount: row.unread ?? 0,
      isFiltered: Boolean(row.is_filtered),
      dropsIncomingMessages: Boolean(row.is_blackholed)
    }))
  }

  /** The same chats for whoever only looks for new messages: counting the unread ones takes as long again. */
  async listChatActivity(query: ChatQuery): Promise<ChatActivity[]> {
    return (await this.#file.all<ChatRow>(CHATS, valuesOf(query))).map(activityOf)
  }

  /** Newest first. */
  async getMessages({ limit, chatId, offset = 0, since, excludeReactions = false }: MessageQuery): Promise<LocalMessage[]> {
    const values = { limit, offset, sinceMs: since ? toMessagesMs(since) : BEGINNING_MS, withReactions: excludeReactions ? 0 : 1 }
    const rows = await (chatId === undefined
      ? this.#file.all<MessageRow>(ALL_MESSAGES, values)
      : this.#file.all<MessageRow>(MESSAGES_OF_CHAT, { ...values, chatId }))
    return rows.map((row) => ({
      id: row.guid,
      isFromMe: Boolean(row.is_from_me),
      createdAt: fromMessagesMs(row.ms),
      text: row.text,
      handle: row.is_from_me ? null : row.handle
    }))
  }

  close(): Promise<void> {
    return this.#file.close()
  }
}

function valuesOf(query: ChatQuery): BoundValues {
  return 'search' in query
    ? { search: query.search, limit: NO_LIMIT, offset: 0 }
    : { search: '', limit: query.limit, offset: query.offset ?? 0 }
}

function activityOf({ guid, last_ms }: ChatRow): ChatActivity {
  return { chatId: guid, lastMessageAt: last_ms === null ? null : fromMessagesMs(last_ms) }
}
