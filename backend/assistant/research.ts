/*
 * Gathers the key points of a customer's meetings and the customer's deals, and presents the work
 * as that of a subagent. Everything is computed before the first chunk of the tool call goes out;
 * the subagent's chunks are then nested under that call, and the findings follow in the main
 * reply.
 */
import { plain } from '../meetings/cited-view.ts'
import { summarise } from '../summary/summarise.ts'
import { dealLine } from './deal-answers.ts'
import { hear } from './meeting-answers.ts'
import { headed, Reply, type Chunks } from './reply.ts'
import type { Request } from './request.ts'
import { accountLine, counted, datedMeetingLink } from './wording.ts'

/** Hands the reading of a customer's meetings and deals to a subagent, and reports what it brings back. */
export function* researchCustomer(request: Request): Chunks {
  const { reply, records, namedAccounts, openMeeting } = request
  // A customer named in the text goes before the first one of the open meeting.
  const account = namedAccounts[0] ?? records.of('account').get(openMeeting?.account_id_list[0] ?? '')
  if (!account) return yield* reply.say('I know no customer by that name. I can only research those in your CRM.')
  const name = plain(account.display_name)
  const meetings = request.heldWith([account.id])
  const deals = request.dealsOf([account.id])
  // A meeting without key points leaves no heading behind, because headed then returns an empty
  // list.
  const findings = meetings.flatMap((meeting) => {
    const { sentences, quotes } = hear(records, meeting)
    return headed(datedMeetingLink(meeting), quotes(summarise(sentences).keyPoints))
  })

  const toolCallId = crypto.randomUUID()
  // Has a text count of its own, so that the report does not shift the citation spans of the main
  // reply.
  const subagent = new Reply(0)
  const report = `Read ${counted(meetings.length, 'meeting')} and ${counted(deals.length, 'deal')} of ${name}.`
  const work = [
    ...subagent.step('search_opportunities', { account_id: account.id }, { deals: deals.length }),
    ...subagent.step('get_meeting_transcripts', { meeting_ids: meetings.map(({ id }) => id) }, { meetings: meetings.length }),
    ...subagent.say(report)
  ]
  const input = { description: `Research ${account.display_name}` }
  yield { type: 'tool-input-available', toolCallId, toolName: 'invoke_general_subagent', input }
  // The parent id ties each chunk to the call opened above, so it has to come between that call's
  // input and output.
  for (const chunk of work) yield { ...chunk, parentToolCallId: toolCallId }
  yield { type: 'tool-output-available', toolCallId, output: report }
  yield* reply.say(accountLine(account), ...headed('Deals', deals.map(dealLine)), ...findings)
}
