import { openViewDocument } from '../notes/view-content.ts'
import { readViewLines } from '../notes/view-lines.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { unattended } from '../unattended.ts'
import { BOT_NOTICE, typedViewOf } from './typed-notes.ts'

const PATIENCE_MS = 2 * 60_000
/** A timer cannot wait longer than 24 days. */
const MAX_WAIT_MS = 24 * 24 * 60 * 60_000

/** Tells of notetakers that were asked for and never came. This backend has none that could get into a call. */
export class MissingBots {
  readonly #records: Records
  readonly #timers = new Map<string, NodeJS.Timeout>()

  constructor(records: Records) {
    this.#records = records
    for (const meeting of records.of('meeting').all()) if (meeting.has_active_bot) this.expect(meeting)
  }

  /** A notetaker is due now, or when its meeting begins. */
  expect({ id, starts_at }: MeetingRecord): void {
    this.#wait(id, Math.max(Date.now(), Date.parse(starts_at ?? '') || 0) + PATIENCE_MS)
  }

  stop(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer)
    this.#timers.clear()
  }

  #wait(id: string, endMs: number): void {
    clearTimeout(this.#timers.get(id))
    const leftMs = endMs - Date.now()
    const goOn = () => (leftMs > MAX_WAIT_MS ? this.#wait(id, endMs) : unattended('give up a notetaker', () => this.#giveUp(id)))
    const timer = setTimeout(goOn, Math.min(leftMs, MAX_WAIT_MS))
    this.#timers.set(id, timer)
  }

  #giveUp(id: string): void {
    this.#timers.delete(id)
    const meeting = this.#records.of('meeting').get(id)
    if (!meeting) return
    this.#records.of('meeting').change(id, { is_bot_enabled: false, has_active_bot: false, meeting_bot_status: null })
    const view = typedViewOf(this.#records, id)
    if (!view || meeting.is_recorded || readViewLines(this.#records, view.id).includes(BOT_NOTICE)) return
    openViewDocument(this.#records, view.id).append(BOT_NOTICE)
  }
}
