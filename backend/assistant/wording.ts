/*
 * Puts records, times and amounts into the words and Markdown links that replies are made of. The
 * functions keep no state and build on each other: a dated link wraps a plain one, and an account
 * line joins a link with a count. Dates and numbers are formatted in English.
 */
import { plain } from '../meetings/cited-view.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import type { AccountRecord, MeetingRecord, PipelineRecord } from '../storage/object-records.ts'
import { stages } from '../team/customers.ts'

export function meetingLink({ id, title }: MeetingRecord): string {
  return `[${plain(title)}](/meetings/${id})`
}

export function datedMeetingLink(meeting: MeetingRecord): string {
  return `${meetingLink(meeting)} (${dayText(startOfMeeting(meeting))})`
}

export function dealLink({ id, display_name }: PipelineRecord): string {
  return `[${plain(display_name)}](/opportunities/${id})`
}

export function accountLink({ id, display_name }: AccountRecord): string {
  return `[${plain(display_name)}](/accounts/${id})`
}

export function accountLine(account: AccountRecord): string {
  return `${accountLink(account)}: ${plain(account.industry)}, ${counted(account.employee_count, 'employee')}.`
}

/**
 * A deal whose stage id is not in the list still gets a readable text.
 */
export function stageOf({ stage_id }: PipelineRecord): string {
  return stages.find(({ id }) => id === stage_id)?.display_value ?? 'No stage'
}

export function euros(amount: number): string {
  return `€${amount.toLocaleString('en')}`
}

/**
 * Leaves out the year and uses the time zone of the running process, so a time near midnight can
 * fall on another day elsewhere.
 */
export function dayText(time: string): string {
  return new Date(time).toLocaleDateString('en', { month: 'long', day: 'numeric' })
}

export function weekdayText(time: string): string {
  return new Date(time).toLocaleDateString('en', { weekday: 'long', month: 'long', day: 'numeric' })
}

export function clockText(time: string): string {
  return new Date(time).toLocaleTimeString('en', { hour: 'numeric', minute: '2-digit' })
}

/**
 * Only appends an "s", so the noun must form its plural that way: 1 gives "1 deal", 0 gives "0
 * deals".
 */
export function counted(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? '' : 's'}`
}

/** The lines of a Markdown table. The cells are Markdown already. */
export function table(head: string[], rows: string[][]): string[] {
  // The second row is the divider that Markdown needs under the head, with one cell per column. A
  // bar inside a cell is escaped, or it would start a new column.
  return [head, head.map(() => '---'), ...rows].map((cells) => `| ${cells.map((cell) => cell.replaceAll('|', '\\|')).join(' | ')} |`)
}
