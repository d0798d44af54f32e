import type { AssistantTurn } from '../chat/assistant-turn.ts'
import { findObject } from '../lists/list-objects.ts'
import type { AccountRecord, MeetingRecord, PipelineRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { Reply, type Chunks } from './reply.ts'

/** Answers one kind of request. */
export type Skill = (request: Request) => Chunks

/** What the user asks for, and the records that it can be about. Every skill reads through it, so none sees what the user may not. */
export class Request {
  readonly text: string
  readonly turn: AssistantTurn
  readonly records: Records
  readonly reply: Reply

  constructor(text: string, turn: AssistantTurn, reply = new Reply(turn.textOffset)) {
    this.text = text
    this.turn = turn
    this.records = turn.parts.records
    this.reply = reply
  }

  get isQuick(): boolean {
    return this.turn.kind === 'meeting_qa'
  }

  /** The meeting of the page on which the question was asked. */
  get openMeeting(): MeetingRecord | undefined {
    return this.#visibleMeeting(this.turn.meetingId ?? '')
  }

  /** The newest first. Quick questions know only their own. */
  get meetings(): MeetingRecord[] {
    const ids = this.isQuick
      ? [this.turn.meetingId ?? '']
      : this.records
          .of('meeting')
          .all()
          .map(({ id }) => id)
    return ids.flatMap((id) => this.#visibleMeeting(id) ?? []).sort((one, other) => startOf(other).localeCompare(startOf(one)))
  }

  /** The customers that the text names, by the first word of their name. */
  get namedAccounts(): AccountRecord[] {
    const words = this.text.toLowerCase().split(/[^\p{L}]+/u)
    const accounts = this.records.of('account').all()
    return accounts.filter(({ display_name }) => words.includes(display_name.toLowerCase().split(' ')[0] ?? ''))
  }

  /** The meeting that is meant: the last with a customer who is named, else the open one, else the user's last. */
  get meeting(): MeetingRecord | undefined {
    if (this.isQuick) return this.openMeeting
    const [account] = this.namedAccounts
    const open = this.openMeeting
    const isOpenMeant = account ? open?.account_id_list.includes(account.id) : !/\blast (call|meeting)\b/i.test(this.text)
    if (isOpenMeant && (open || /\bthis (call|meeting)\b/i.test(this.text))) return open
    const held = this.meetings.filter(({ has_transcript }) => has_transcript)
    if (account) return held.find(({ account_id_list }) => account_id_list.includes(account.id))
    const own = held.filter(({ attendee_user_id_list }) => attendee_user_id_list.includes(this.turn.user.id))
    return /\bcustomer/i.test(this.text) ? own.find(({ account_id_list }) => account_id_list.length > 0) : own[0]
  }

  /** The deals of the customers who are named. */
  get namedDeals(): PipelineRecord[] {
    return this.dealsOf(this.namedAccounts.map(({ id }) => id))
  }

  dealsOf(accountIds: string[]): PipelineRecord[] {
    const deals = this.records.of('pipeline').all()
    return deals.filter(({ account_id }) => accountIds.includes(account_id))
  }

  #visibleMeeting(id: string): MeetingRecord | undefined {
    return findObject(this.turn.parts, this.turn.user, 'meeting', id)
  }
}

export function startOf({ started_at, starts_at, created_at }: MeetingRecord): string {
  return new Date(started_at ?? starts_at ?? created_at).toISOString()
}
