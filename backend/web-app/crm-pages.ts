/*
 * Draws the pages of a contact, an account and an opportunity from the stored records. Each page
 * is a line of facts followed by sections of links to related records, so a reader can move
 * between them and on to their meetings. The two section helpers at the end are shared by the
 * pages, and a section without links disappears with its heading.
 */
import { html } from 'hono/html'
import { webPage, type Html } from '../http/web-page.ts'
import type { AccountRecord, ContactRecord, MeetingRecord, PipelineRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { stages } from '../team/customers.ts'
import { startText } from './meeting-pages.ts'
import { facts, link, section } from './page-parts.ts'

export function contactPage(records: Records, contact: ContactRecord): Html {
  const content = html`${facts('Contact', contact.job_title, contact.primary_email)} ${accountSection(records, contact.account_id)}
  ${meetingSection(records, 'invitee_contact_id_list', contact.id)}`
  return webPage(contact.display_name, content, { isRecord: true })
}

export function accountPage(records: Records, account: AccountRecord): Html {
  // Contacts and opportunities hold the id of their account, not the other way round, so the
  // account's own are found by going through all records of that kind.
  const linksTo = (name: 'contact' | 'pipeline', path: string) => {
    const own = records
      .of(name)
      .all()
      .filter(({ account_id }) => account_id === account.id)
    return own.map(({ id, display_name }) => link(`${path}/${id}`, display_name))
  }
  const content = html`${facts('Account', account.industry, `${account.employee_count} employees`, account.official_website)}
  ${section('Contacts', linksTo('contact', '/contacts'))} ${section('Opportunities', linksTo('pipeline', '/opportunities'))}
  ${meetingSection(records, 'account_id_list', account.id)}`
  return webPage(account.display_name, content, { isRecord: true })
}

export function opportunityPage(records: Records, deal: PipelineRecord): Html {
  // A stage or owner that is not found stays undefined, and facts leaves it out of the line.
  const stage = stages.find(({ id }) => id === deal.stage_id)?.display_value
  const owner = records.of('user').get(deal.owner_user_id)?.display_name
  const content = html`${facts('Opportunity', stage, deal.amount.toLocaleString('en-US'), `closes ${deal.expected_close_date}`, owner)}
  ${accountSection(records, deal.account_id)} ${meetingSection(records, 'pipeline_id_list', deal.id)}`
  return webPage(deal.display_name, content, { isRecord: true })
}

function accountSection(records: Records, accountId: string | null): Html | string {
  // Without an account, or with one that no longer exists, the list is empty and the section is
  // not drawn.
  const account = records.of('account').get(accountId ?? '')
  return section('Account', account ? [link(`/accounts/${account.id}`, account.display_name)] : [])
}

/** The whole team sees these pages, so they name no private meeting. */
function meetingSection(records: Records, field: keyof MeetingRecord & `${string}_id_list`, id: string): Html | string {
  // The field names which id list of the meeting to search, such as account_id_list for an
  // account.
  const meetings = records
    .of('meeting')
    .all()
    .filter((meeting) => !meeting.is_private && meeting[field].includes(id))
  return section(
    'Meetings',
    meetings.map((meeting) => html`${link(`/meetings/${meeting.id}`, meeting.title)} <small>${startText(meeting)}</small>`)
  )
}
