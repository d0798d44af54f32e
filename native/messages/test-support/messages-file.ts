/*
 * Writes a database with the tables that the reader's queries ask for, and fills it with chats and
 * messages. A message finds its chat through a map from handle to chat id, so a chat with special
 * options has to be added before its first message; otherwise a plain one is made. Inserts go
 * through one helper that keeps the prepared statements.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'libsql'
import { NANOSECONDS_PER_MS, ONE_TO_ONE_STYLE, toMessagesMs } from '../messages-format.ts'

const GROUP_STYLE = 43
/**
 * Within 2000 to 3999, the range that the reader leaves out on excludeReactions; other messages
 * get 0.
 */
const LIKED = 2001

/**
 * WAL lets a reader go on while this connection writes. IF NOT EXISTS lets an existing file be
 * opened again. The last index has the order in which the reader pages through a chat.
 */
const TABLES = `
  PRAGMA journal_mode = WAL;
  PRAGMA synchronous = OFF;
  CREATE TABLE IF NOT EXISTS handle (ROWID INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE);
  CREATE TABLE IF NOT EXISTS chat (
    ROWID INTEGER PRIMARY KEY, guid TEXT NOT NULL UNIQUE, style INTEGER, display_name TEXT, is_filtered INTEGER, is_blackholed INTEGER);
  CREATE TABLE IF NOT EXISTS message (
    ROWID INTEGER PRIMARY KEY, guid TEXT NOT NULL UNIQUE, text TEXT, handle_id INTEGER, date INTEGER,
    is_from_me INTEGER, is_read INTEGER, item_type INTEGER DEFAULT 0, associated_message_type INTEGER);
  CREATE TABLE IF NOT EXISTS chat_message_join (chat_id INTEGER, message_id INTEGER, message_date INTEGER, PRIMARY KEY (chat_id, message_id));
  CREATE INDEX IF NOT EXISTS messages_by_date ON message (date);
  CREATE INDEX IF NOT EXISTS unread_messages ON message (is_read, is_from_me, item_type);
  CREATE INDEX IF NOT EXISTS chat_of_message ON chat_message_join (message_id);
  CREATE INDEX IF NOT EXISTS messages_of_chat ON chat_message_join (chat_id, message_date, message_id);`

export interface ChatOptions {
  name?: string
  isFiltered?: boolean
  dropsIncomingMessages?: boolean
  isGroup?: boolean
  isSms?: boolean
}

export interface MessageOptions {
  isFromMe?: boolean
  /** Now, unless given. */
  at?: Date
  isReaction?: boolean
  /** True unless given. */
  isRead?: boolean
}

/** Plays Messages: writes a database, also while the app reads it. A file that is not there is made. */
export class MessagesFile {
  readonly #database: Database.Database
  readonly #statements = new Map<string, Database.Statement>()
  /**
   * Starts empty for a file that is opened again: a message to a group must then be preceded by
   * addChat, or it lands in a one-to-one chat.
   */
  readonly #chatIds = new Map<string, string>()

  constructor(path: string) {
    mkdirSync(dirname(path), { recursive: true })
    this.#database = new Database(path, { timeout: 5000 })
    this.#database.exec(TABLES)
  }

  /** Answers the chat's id. A chat that is there stays as it is. */
  addChat(handle: string, options: ChatOptions = {}): string {
    const { name = '', isFiltered = false, dropsIncomingMessages = false, isGroup = false, isSms = false } = options
    const chatId = `${isSms ? 'SMS' : 'iMessage'};${isGroup ? '+' : '-'};${handle}`
    const style = isGroup ? GROUP_STYLE : ONE_TO_ONE_STYLE
    this.#run('INSERT OR IGNORE INTO handle (id) VALUES (?)', [handle])
    this.#run('INSERT OR IGNORE INTO chat VALUES (NULL, ?, ?, ?, ?, ?)', [chatId, style, name, +isFiltered, +dropsIncomingMessages])
    this.#chatIds.set(handle, chatId)
    return chatId
  }

  /** Adds a message to the chat with a handle, which is made if need be. Answers the message's id. */
  addMessage(handle: string, text: string | null, options: MessageOptions = {}): string {
    const { isFromMe = false, at = new Date(), isReaction = false, isRead = true } = options
    const chatId = this.#chatIds.get(handle) ?? this.addChat(handle)
    const id = randomUUID().toUpperCase()
    // SQL multiplies because the product outgrows a number: 1 May 2026 is 799,286,400,000 ms, or
    // about 8e17 ns, while whole numbers are exact only up to about 9e15.
    this.#run(
      `INSERT INTO message VALUES
        (NULL, ?, ?, (SELECT ROWID FROM handle WHERE id = ?), CAST(? AS INTEGER) * ${NANOSECONDS_PER_MS}, ?, ?, 0, ?)`,
      [id, text, handle, toMessagesMs(at), +isFromMe, +isRead, isReaction ? LIKED : 0]
    )
    // The reader finds a chat's messages and its latest time through this row, so the date is
    // copied into it.
    this.#run(
      'INSERT INTO chat_message_join SELECT chat.ROWID, message.ROWID, date FROM chat, message WHERE chat.guid = ? AND message.guid = ?',
      [chatId, id]
    )
    return id
  }

  /** A reader sees all of these changes or none, and many are written much faster so. */
  inOneGo(change: () => void): void {
    // The transaction ends when `change` returns, so it must do its work synchronously; if it
    // throws, nothing is kept.
    this.#database.transaction(change)()
  }

  close(): void {
    this.#database.close()
  }

  #run(sql: string, values: (string | number | null)[]): void {
    const statement = this.#statements.get(sql) ?? this.#database.prepare(sql)
    this.#statements.set(sql, statement)
    statement.run(values)
  }
}
