import type { AssistantTurn } from '../chat/assistant-turn.ts'
import { accountsNamedIn } from '../crm/named-accounts.ts'
import { readText } from '../language/read-text.ts'
import { capitalised } from '../language/sentences.ts'
import { findObject } from '../lists/list-objects.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import type { AccountRecord, ContactRecord, MeetingRecord, PipelineRecord, UserRecord } from '../storage/object-records.ts'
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
    const all = this.records.of('meeting').all()
    const meant = this.isQuick ? all.filter(({ id }) => id === this.turn.meetingId) : all
    return meant
      .flatMap(({ id }) => this.#visibleMeeting(id) ?? [])
      .sort((one, other) => startOfMeeting(other).localeCompare(startOfMeeting(one)))
  }

  /** The customers that the text names, or whose people it names. Quick questions know only those of their meeting. */
  get namedAccounts(): AccountRecord[] {
    const employers = this.namedContacts.flatMap(({ account_id }) => this.records.of('account').get(account_id ?? '') ?? [])
    const named = [...new Set([...accountsNamedIn(this.records, this.text), ...employers])]
    return this.isQuick ? named.filter(({ id }) => this.openMeeting?.account_id_list.includes(id)) : named
  }

  /** The contacts whom the text names. */
  get namedContacts(): ContactRecord[] {
    return this.#named(this.records.of('contact').all())
  }

  /** The first names of those to whom the user wants to write, who may have no record: "a follow-up to Susan and Rob". */
  get addressees(): string[] {
    const people = readText(this.text).flatMap((sentence) => sentence.people.map((name) => name.split(' ')[0]))
    const written = this.text.match(/(?<=\b(to|for|and|write|send|e-?mail) )\p{L}+(?!\p{L}|['’])/giu) ?? []
    return written.filter((name) => people.includes(name) && accountsNamedIn(this.records, name).length === 0).map(capitalised)
  }

  /** Whose records are meant: the user's own, or those of a colleague who is named. */
  get owner(): UserRecord | undefined {
    return /\b(my|mine|(do|am|did) i|i (have|own))\b/i.test(this.text) ? this.turn.user : this.#named(this.records.of('user').all())[0]
  }

  /** The meetings with a transcript, of the customers who are named if there are any. */
  get heldMeetings(): MeetingRecord[] {
    const { namedAccounts } = this
    if (namedAccounts.length > 0) return this.heldWith(namedAccounts.map(({ id }) => id))
    return this.meetings.filter(({ has_transcript }) => has_transcript)
  }

  /** The meetings with a transcript and any of these customers. */
  heldWith(accountIds: string[]): MeetingRecord[] {
    const isWithThem = ({ account_id_list }: MeetingRecord) => accountIds.some((id) => account_id_list.includes(id))
    return this.meetings.filter((meeting) => meeting.has_transcript && isWithThem(meeting))
  }

  /** The meeting that is meant: the last with a customer who is named, else the open one, else the user's last. */
  get meeting(): MeetingRecord | undefined {
    if (this.isQuick) return this.openMeeting
    const { namedAccounts, heldMeetings, openMeeting: open } = this
    const isOpenMeant =
      namedAccounts.length > 0
        ? namedAccounts.some(({ id }) => open?.account_id_list.includes(id))
        : !/\blast (call|meeting)\b/i.test(this.text)
    if (isOpenMeant && (open || /\bthis (call|meeting)\b/i.test(this.text))) return open
    if (namedAccounts.length > 0) return heldMeetings[0]
    const own = heldMeetings.filter(({ attendee_user_id_list }) => attendee_user_id_list.includes(this.turn.user.id))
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

  /** Those whose first or full name stands in the text. */
  #named<Person extends { first_name: string | null }>(people: Person[]): Person[] {
    const words = plainLetters(this.text).split(/[^\p{L}]+/u)
    return people.filter(({ first_name }) => first_name && words.includes(plainLetters(first_name)))
  }

  #visibleMeeting(id: string): MeetingRecord | undefined {
    return findObject(this.turn.parts, this.turn.user, 'meeting', id)
  }
}

/** Few type "Tomás" with its accent. */
function plainLetters(text: string): string {
  return text.toLowerCase().normalize('NFD').replaceAll(/\p{M}/gu, '')
}
