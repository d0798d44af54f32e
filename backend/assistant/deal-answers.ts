/*
 * Turns a question about deals into a table, a bar chart or a CSV file. The three skills start
 * with searchDeals, which reads the filters from the text, yields its own step and replies itself
 * when nothing fits. With yield* its chunks pass through to the chat while its return value hands
 * the caller the deals. An empty list therefore means that the caller must stop without another
 * word.
 */
import type { ChatChunk } from '#packages/chat-core/model/index.ts'
import { plain } from '../meetings/cited-view.ts'
import type { PipelineRecord } from '../storage/object-records.ts'
import { stages } from '../team/customers.ts'
import { dateText } from '../team/days.ts'
import { chartPage } from './chart-page.ts'
import type { Chunks } from './reply.ts'
import { isWithin, periodIn } from './period.ts'
import type { Request } from './request.ts'
import { counted, dayText, dealLink, euros, stageOf, table } from './wording.ts'

export function* listDeals(request: Request): Chunks {
  const deals = yield* searchDeals(request)
  if (deals.length === 0) return
  const ownerOf = ({ owner_user_id }: PipelineRecord) => plain(request.records.of('user').get(owner_user_id)?.display_name ?? '')
  const rows = deals.map((deal) => [dealLink(deal), stageOf(deal), euros(deal.amount), closingDayOf(deal), ownerOf(deal)])
  const lead = `${counted(deals.length, 'deal')}, worth ${euros(sumOf(deals))}:`
  yield* request.reply.say(lead, table(['Deal', 'Stage', 'Amount', 'Closes', 'Owner'], rows))
}

export function* chartDeals(request: Request): Chunks {
  const deals = yield* searchDeals(request)
  if (deals.length === 0) return
  const title = 'Deals by stage'
  // The bars follow the order of the stages list, not their size. A stage whose amounts add up to
  // 0 gets no bar.
  const bars = stages
    .map(({ id, display_value }) => ({ label: display_value, value: sumOf(deals.filter(({ stage_id }) => stage_id === id)) }))
    .filter(({ value }) => value > 0)
  yield* request.reply.say(`I drew ${counted(deals.length, 'deal')}, worth ${euros(sumOf(deals))}, by their stage.`)
  yield* request.reply.step('create_canvas', { title, content: chartPage(title, 'Amount in €', bars), content_format: 'HTML' }, 'Created')
}

export function* exportDeals(request: Request): Chunks {
  const { reply, turn } = request
  const deals = yield* searchDeals(request)
  if (deals.length === 0) return
  const rows = deals.map((deal) => [deal.display_name, stageOf(deal), String(deal.amount), deal.expected_close_date])
  // The header row counts as a line, so three deals are reported as four lines in the step below.
  const lines = [['Deal', 'Stage', 'Amount', 'Closes'], ...rows].map((cells) => `${cells.map(csvCell).join(',')}\n`)
  turn.writeFile('/deals.csv', lines.join(''))
  const path = '/output/deals.csv'
  yield* reply.step('write_file', { file_path: path }, { lines: lines.length })
  yield* reply.say(`I wrote ${counted(deals.length, 'deal')} into a file.`)
  const file = { path, kind: 'file', title: 'deals.csv', description: 'Stage, amount and closing day' }
  yield* reply.step('present_output_files', file, 'Presented')
}

function isOpen(deal: PipelineRecord): boolean {
  // Covers "Closed won" and "Closed lost" alike, so it depends on how the stages are displayed.
  return !stageOf(deal).startsWith('Closed')
}

/** A deal as an item of a list. */
export function dealLine(deal: PipelineRecord): string {
  return `- ${dealLink(deal)}: ${stageOf(deal)}, ${euros(deal.amount)}, expected to close on ${closingDayOf(deal)}.`
}

/** The deals that are meant, the largest first. When there are none, it has said so. */
function* searchDeals(request: Request): Generator<ChatChunk, PipelineRecord[]> {
  const { reply, records, namedDeals, openMeeting, text, owner, isQuick } = request
  // "This deal" is the open meeting's own, and "this week" a time.
  const isHere = /\b(here|this (?!week|month|quarter|year)\w+|the (deal|opportunity))\b/i.test(text)
  // In a quick request the meeting's deals are the only candidates, even if the text names others.
  // Otherwise "here" or "this deal" counts only while a meeting is open.
  const isOfMeeting = isQuick || (isHere && openMeeting !== undefined)
  const named = namedDeals.length > 0 ? namedDeals : records.of('pipeline').all()
  const stage = stages.find(({ display_value }) => text.toLowerCase().includes(`in ${display_value.toLowerCase()}`))
  const period = periodIn(text)
  // Naming a period is enough to leave out closed deals. When the text also asks for won or lost
  // ones, the outcome decides and this has no effect.
  const isOpenMeant = period !== undefined || /\b(open|pipeline)\b/i.test(text)
  const outcome = /\b(won|win)\b/i.test(text) ? 'Closed won' : /\b(lost|lose)\b/i.test(text) ? 'Closed lost' : undefined
  const isLateMeant = /\b(late|overdue)\b/i.test(text)
  const isSmallestMeant = /\bsmallest\b/i.test(text)
  // Each filter returns a new array, so the sort in place does not reorder the records. Late dates
  // are compared as text, which needs both sides written year first with padded months and days. A
  // deal due today is not late yet.
  const candidates = (isOfMeeting ? request.dealsOf(openMeeting?.account_id_list ?? []) : named)
    .filter((deal) => !stage || deal.stage_id === stage.id)
    .filter((deal) => !isLateMeant || (isOpen(deal) && deal.expected_close_date < dateText(new Date())))
    .filter((deal) => !owner || deal.owner_user_id === owner.id)
    .filter((deal) => (outcome ? stageOf(deal) === outcome : !isOpenMeant || isOpen(deal)))
    .sort((one, other) => (isSmallestMeant ? one.amount - other.amount : other.amount - one.amount))
  const inPeriod = candidates.filter((deal) => !period || isWithin(period, closingTimeOf(deal)))
  // Only the singular cuts the list to one: "the biggest deal" takes the first after the sort,
  // while "the biggest deals" keeps them all.
  const deals = /\b(biggest|largest|smallest|most valuable) (deal|opportunity)\b/i.test(text) ? inPeriod.slice(0, 1) : inPeriod
  yield* reply.step('search_opportunities', { stage: stage?.display_value, closes: period?.name }, { deals: deals.length })
  if (deals.length > 0) return deals
  // Deals that fail only on the period are still worth showing: if three fit but close a month
  // later, they are listed by their day. The result stays empty all the same, so that no caller
  // counts them as found.
  const byClosingDay = candidates.toSorted((one, other) => one.expected_close_date.localeCompare(other.expected_close_date))
  const lead = `None of these deals is expected to close ${period?.name}. Here is when they are:`
  if (period && candidates.length > 0) yield* reply.say(lead, byClosingDay.map(dealLine))
  else yield* reply.say(isOfMeeting ? 'No deal is linked to this meeting.' : 'I found no such deal.')
  return []
}

/** The day begins by this machine's clock. */
function closingTimeOf({ expected_close_date }: PipelineRecord): string {
  // JavaScript reads a bare date as midnight UTC, which is still the day before in zones west of
  // it. With a time and no zone it is read as local.
  return `${expected_close_date}T00:00`
}

function closingDayOf(deal: PipelineRecord): string {
  return dayText(closingTimeOf(deal))
}

function sumOf(deals: PipelineRecord[]): number {
  return deals.reduce((sum, { amount }) => sum + amount, 0)
}

/** A spreadsheet would run a cell that begins like a formula. */
function csvCell(text: string): string {
  // The apostrophe goes in before the quotes are doubled. The text =1+1 becomes "'=1+1" and 5"
  // pipe becomes "5"" pipe", outer quotes included.
  return `"${text.replace(/^[=+@-]/, "'$&").replaceAll('"', '""')}"`
}
