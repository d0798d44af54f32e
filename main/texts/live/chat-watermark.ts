import type { LocalMessage, MessagesReader } from '#native/messages/messages-reader.ts'

/** A message can reach this Mac after a newer one, from the user's phone or after a sleep. It is found if it is no older than this. */
export const LATE_ARRIVAL_SPAN_MS = 60 * 60_000
const ROWS_PER_READ = 200

/** How far one chat's messages have been handled: up to a time, and by their ids within the span before it. */
export class ChatWatermark {
  readonly chatId: string
  readonly #handledAtById = new Map<string, number>()
  #lastSeenAt: number

  constructor(chatId: string, lastSeenAt: number) {
    this.chatId = chatId
    this.#lastSeenAt = lastSeenAt
  }

  /** The oldest messages that are not handled yet, oldest first. The reader gives the newest first, so all are gone through. */
  async readNewRows(reader: Pick<MessagesReader, 'getMessages'>, limit = Infinity): Promise<LocalMessage[]> {
    const query = { chatId: this.chatId, since: new Date(this.#lastSeenAt - LATE_ARRIVAL_SPAN_MS), excludeReactions: true }
    // By id, since a message that arrives between two reads makes a row come twice.
    const rows = new Map<string, LocalMessage>()
    for (let offset = 0; ; offset += ROWS_PER_READ) {
      const page = await reader.getMessages({ ...query, limit: ROWS_PER_READ, offset })
      for (const row of page) if (!this.#handledAtById.has(row.id)) rows.set(row.id, row)
      for (const id of rows.keys()) if (rows.size > limit) rows.delete(id)
      if (page.length < ROWS_PER_READ) return [...rows.values()].reverse()
    }
  }

  advance(rows: LocalMessage[]): void {
    const now = Date.now()
    for (const { id, createdAt } of rows) {
      this.#handledAtById.set(id, createdAt.getTime())
      // A message dated in the future must not silence its chat until then.
      this.#lastSeenAt = Math.max(this.#lastSeenAt, Math.min(createdAt.getTime(), now))
    }
    for (const [id, at] of this.#handledAtById) if (at < this.#lastSeenAt - LATE_ARRIVAL_SPAN_MS) this.#handledAtById.delete(id)
  }
}
