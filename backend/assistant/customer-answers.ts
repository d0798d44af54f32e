/*
 * Answers questions about customers from the stored records, either one account in detail or all
 * of them as a table. Both skills are generators that announce the search as a step before they
 * yield the text. The detailed one needs an account, named in the text or taken from the meeting,
 * and hands over to the passage search without one. Both take the first entry of heldWith as the
 * last meeting, so that list must run from newest to oldest.
 */
import { plain } from '../meetings/cited-view.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import type { ContactRecord } from '../storage/object-records.ts'
import { eventLine, nextEvent } from './calendar-answers.ts'
import { dealLine } from './deal-answers.ts'
import { findPassages } from './passages.ts'
import { headed, type Chunks } from './reply.ts'
import type { Request } from './request.ts'
import { accountLine, accountLink, counted, datedMeetingLink, table } from './wording.ts'

/** What the records hold on a customer: the firm, its people, the deals, the last meeting and the next. Others may have been talked about. */
export function* tellCustomer(request: Request): Chunks {
  const { reply, records, namedAccounts, namedContacts, meeting, isQuick } = request
  const isTheirsMeant = /\b(customer|contacts?|account|they|them|their)\b/i.test(request.text)
  // A named account wins. Otherwise the meeting's first account counts, but only if the text
  // points to it, as "who are they?" does.
  const account = namedAccounts[0] ?? (isTheirsMeant ? records.of('account').get(meeting?.account_id_list[0] ?? '') : undefined)
  if (!account) return yield* findPassages(request)
  yield* reply.step('search_accounts', { name: account.display_name }, { accounts: 1 })
  const people = records.of('contact').having('account_id', account.id)
  const lines = people.map((one) => `- ${contactText(one)}`)
  // During a call, the last meeting would be this one.
  const [last] = isQuick ? [] : request.heldWith([account.id])
  const next = isQuick ? undefined : nextEvent(request, [account])
  // The includes test compares object identity, so a named contact appears here only if both lists
  // hold the same record object. Named people of other firms are left out.
  yield* reply.say(
    ...namedContacts.filter((one) => people.includes(one)).map(contactText),
    accountLine(account),
    ...headed('People', lines),
    ...headed('Deals', request.dealsOf([account.id]).map(dealLine)),
    ...headed('Last meeting', last ? [`- ${datedMeetingLink(last)}`] : []),
    ...headed('Next meeting', next ? [eventLine(next)] : [])
  )
}

/** All customers, the largest first, or the one first with whom nobody has spoken for longest. */
export function* listCustomers(request: Request): Chunks {
  const { reply, records, text } = request
  const accounts = records.of('account').all()
  const customers = accounts.map((account) => ({ account, last: request.heldWith([account.id])[0] }))
  const lastTimeOf = ({ last }: (typeof customers)[number]) => (last ? startOfMeeting(last) : '')
  // Both sorts work in place on the array that map has just made, so the list of records keeps its
  // order. Times are compared as text.
  if (/\b(talked|spoken|called|met|lately)\b/i.test(text)) customers.sort((one, other) => lastTimeOf(one).localeCompare(lastTimeOf(other)))
  else customers.sort((one, other) => other.account.employee_count - one.account.employee_count)
  yield* reply.step('search_accounts', {}, { accounts: customers.length })
  const rows = customers.map(({ account, last }) => [
    accountLink(account),
    plain(account.industry),
    account.employee_count.toLocaleString('en'),
    last ? datedMeetingLink(last) : 'None'
  ])
  yield* reply.say(`${counted(customers.length, 'customer')}:`, table(['Customer', 'Industry', 'Employees', 'Last call'], rows))
}

function contactText({ display_name, job_title, primary_email, phone_numbers = [] }: ContactRecord): string {
  // Absent fields drop out before the join, so a contact without a job title leaves no stray
  // comma.
  return plain([display_name, job_title, primary_email, ...phone_numbers].filter(Boolean).join(', '))
}
