/*
 * Builds the team's sample sales data as constants when the module loads: firms, their people, one
 * deal for each firm, and the lists that these point to. Records refer to each other by ids made
 * from short texts, so `stableId('tidewell')` is the firm's id and also the `account_id` of its
 * contacts and its deal, with no lookup in between. Entries of `lists` carry no id, and `listedId`
 * makes one from their kind and position. The builder functions may stand below their use, but the
 * constants that they read must stand above it.
 */
import type { AccountRecord, ContactRecord, ObjectRecords, PipelineRecord } from '../storage/object-records.ts'
import { addDays, dateText } from './days.ts'
import { choiceId } from './select-lists.ts'
import { stableId } from './stable-id.ts'

/** The one firm that has bought already. */
const CUSTOMER = 'northmoor'

/** The firms that the team sells to, by the word that its people use for them. */
export const accounts: AccountRecord[] = [
  account('tidewell', 'Tidewell Logistics', 'Logistics And Supply Chain', 840, ['Leeds', 'Rotterdam'], ['SAP', 'Slack'], ['Late', 'Night']),
  account('oakrow', 'Oakrow Care Homes', 'Hospital & Health Care', 1200, ['Leeds'], ['Microsoft Teams'], ['Night', 'Weekend']),
  account('pellworth', 'Pellworth Bakeries', 'Food Production', 460, ['Porto'], ['SAP'], ['Night']),
  account('kestrel', 'Kestrel Ground Handling', 'Aviation & Aerospace', 2100, ['Frankfurt'], ['Okta', 'Workday'], ['Late', 'Weekend']),
  account('northmoor', 'Northmoor Clinics', 'Medical Practice', 690, ['Hamburg', 'Kiel'], [], ['Night', 'On call']),
  account('haldane', 'Haldane Plastics', 'Plastics', 320, ['Malmö'], [], ['Late'])
]

/**
 * The number is the position in `lists.domain_object_list`, here "Pilot customers". Putting
 * another list before it would move its contacts and the pilot deal to that one, without an error.
 */
const PILOT_CUSTOMERS = listedId('domain_object_list', 0)
const TRADE_FAIR = listedId('domain_object_list', 1)
/**
 * Two people of Northmoor share this line, so a number alone doesn't tell which contact it is.
 */
const SWITCHBOARD = '0100'

/**
 * First names must differ across all firms, since a contact's id is made from the first name
 * alone. They must differ from the team's names too: `participant` looks up one id among users and
 * contacts, and the user's name would win.
 */
export const contacts: ContactRecord[] = [
  contact('tidewell', 'Dana', 'Whitlock', 'Operations Director', { phones: ['0101'], list: PILOT_CUSTOMERS }),
  contact('tidewell', 'Kofi', 'Mensah', 'Warehouse Planner', { list: PILOT_CUSTOMERS }),
  contact('oakrow', 'Helen', 'Marsh', 'Head of People', { phones: ['0103'] }),
  contact('oakrow', 'Luis', 'Ortega', 'IT Manager'),
  contact('pellworth', 'Ines', 'Carvalho', 'Plant Manager', { phones: ['0105'] }),
  contact('pellworth', 'Rob', 'Tanner', 'Finance Lead', { phones: ['0106'], list: TRADE_FAIR }),
  contact('kestrel', 'Aisha', 'Rahman', 'Duty Operations Manager', { phones: ['0107'], list: TRADE_FAIR }),
  contact('kestrel', 'Piotr', 'Zielinski', 'Information Security Officer', { phones: ['0108'], isLocked: true }),
  contact('northmoor', 'Greta', 'Sommer', 'Chief Operating Officer', { phones: ['0109', SWITCHBOARD] }),
  contact('northmoor', 'Ben', 'Achterberg', 'Rota Coordinator', { phones: [SWITCHBOARD] }),
  contact('haldane', 'Viktor', 'Nyberg', 'Managing Director', { phones: ['0111'] })
]

/**
 * `deal` reads this and `stages` while `deals` is being built, so both must stay above it.
 */
export const STAGE_LIST_ID = stableId('stages')

/** The steps of a sale, in order. */
export const stages = ['Discovery', 'Demo', 'Pilot', 'Proposal', 'Negotiation', 'Closed won', 'Closed lost'].map((display_value) => ({
  id: stableId(`stage ${display_value}`),
  display_value,
  status: 'ACTIVE'
}))

/**
 * A firm can have one deal here, as the id comes from the firm's key. The stage must be spelt as
 * in `stages`, for an unknown one gets index -1 and a probability of -7.5.
 */
export const deals: PipelineRecord[] = [
  deal('tidewell', 'Tidewell: two warehouses', 'priya', 48_000, 'Pilot', 24),
  deal('oakrow', 'Oakrow: all 14 homes', 'tomas', 96_000, 'Demo', 55),
  deal('pellworth', 'Pellworth: night bakery', 'tomas', 27_500, 'Negotiation', 10),
  deal('kestrel', 'Kestrel: ramp and baggage crews', 'priya', 132_000, 'Discovery', 120),
  deal('northmoor', 'Northmoor: renewal and theatre staff', 'amara', 61_000, 'Proposal', 14),
  deal('haldane', 'Haldane: moulding hall', 'priya', 18_000, 'Discovery', 90)
]

type Lists =
  | 'product'
  | 'tracker'
  | 'team'
  | 'sequence'
  | 'event_schedule'
  | 'domain_object_list'
  | 'permission_set_group'
  | 'email_account'
  | 'email_template'

/** What else the team has set up: lists, mailboxes, templates and the phrases that it listens for. */
export const lists: { [Name in Lists]: Omit<ObjectRecords[Name], 'id'>[] } = {
  tracker: [
    { name: 'Competitors', phrases: ['RotaWise', 'spreadsheet'] },
    { name: 'Buying signs', phrases: ['rollout', 'procurement', 'purchase order'] }
  ],
  product: [{ display_name: 'ShiftBoard' }, { display_name: 'ShiftBoard Live' }],
  team: [{ name: 'New business' }, { name: 'Customer success' }],
  sequence: [
    { name: 'After a demo', status: 'ACTIVE' },
    { name: 'Quiet deals', status: 'ACTIVE' }
  ],
  event_schedule: [{ scheduler_title: '30 minutes with Fernhollow' }],
  domain_object_list: [
    { name: 'Pilot customers', item_type: 'CONTACT', processing_status: 'ACTIVE' },
    { name: 'Trade fair, spring', item_type: 'CONTACT', processing_status: 'ACTIVE' },
    { name: 'Logistics firms', item_type: 'ACCOUNT', processing_status: 'ACTIVE' }
  ],
  permission_set_group: [
    { name: 'Administrators', display_name: 'Administrators' },
    { name: 'Sales', display_name: 'Sales' }
  ],
  email_account: [mailbox('sales', 'Fernhollow Sales'), mailbox('hello', 'Fernhollow')],
  email_template: [
    {
      name: 'Thanks for your time',
      subject: 'What we agreed today',
      body_html: '<p>Thank you for the good conversation. Here is what we agreed:</p><ul><li></li></ul>'
    }
  ]
}

/** The id of an entry of `lists`. */
export function listedId(list: string, index: number): string {
  // `listedId('team', 1)` is made from "team 1" and stands for "Customer success". New entries
  // belong at the end of their list, or the ids after them change their meaning. `list` is plain
  // text, so the compiler doesn't notice a misspelt kind.
  return stableId(`${list} ${index}`)
}

function account(
  key: string,
  display_name: string,
  industry: string,
  employee_count: number,
  location_list: string[],
  technology_list: string[],
  shifts: string[]
): AccountRecord {
  // From 1000 people on a firm is "Enterprise": Oakrow with 1200 is, Tidewell with 840 is
  // "Mid-market". Only Tidewell's industry starts with "Logistics", so it alone is in the list of
  // logistics firms.
  return {
    id: stableId(key),
    display_name,
    official_website: `https://${key}.example`,
    industry,
    employee_count,
    category_list: [industry],
    technology_list,
    location_list,
    tier_id: choiceId(employee_count >= 1000 ? 'Enterprise' : 'Mid-market'),
    stage_id: choiceId(key === CUSTOMER ? 'Customer' : 'Prospect'),
    shift_pattern_id_list: shifts.map(choiceId),
    account_list_id: industry.startsWith('Logistics') ? listedId('domain_object_list', 2) : null
  }
}

function contact(
  accountKey: string,
  first_name: string,
  last_name: string,
  job_title: string,
  { phones = [], list, isLocked = false }: { phones?: string[]; list?: string; isLocked?: boolean } = {}
): ContactRecord {
  // Meetings name people by this same key, and `participant` finds the contact through `stableId`
  // of it.
  const key = first_name.toLowerCase()
  const primary_email = `${key}.${last_name.toLowerCase()}@${accountKey}.example`
  return {
    id: stableId(key),
    display_name: `${first_name} ${last_name}`,
    first_name,
    last_name,
    primary_email,
    job_title,
    account_id: stableId(accountKey),
    phone_numbers: phones.map((line) => `+1202555${line}`),
    contact_list_ids: list ? [list] : [],
    is_locked: isLocked
  }
}

function deal(
  accountKey: string,
  display_name: string,
  owner: string,
  amount: number,
  stage: string,
  closesInDays: number
): PipelineRecord {
  const isNew = accountKey !== CUSTOMER
  // Gives the id only to a deal at the wanted stage. Tidewell in "Pilot" gets the contact list,
  // while Pellworth in "Negotiation" gets none of the three.
  const ifAt = (wanted: string, id: string) => (stage === wanted ? id : null)
  // Each stage adds 17.5 to the first one's 10: "Pilot" at index 2 gives 45, "Negotiation" at
  // index 4 gives 80. The closing date counts from the day on which the module is loaded, so the
  // deals don't grow old.
  return {
    id: stableId(`deal ${accountKey}`),
    display_name,
    primary_email: null,
    account_id: stableId(accountKey),
    owner_user_id: stableId(owner),
    amount,
    stage_id: stableId(`stage ${stage}`),
    expected_close_date: dateText(addDays(new Date(), closesInDays)),
    stage_list_id: STAGE_LIST_ID,
    probability: 10 + 17.5 * stages.findIndex(({ display_value }) => display_value === stage),
    product_id: listedId('product', amount > 100_000 ? 1 : 0),
    team_id: listedId('team', isNew ? 0 : 1),
    permission_set_group_id: listedId('permission_set_group', amount > 100_000 ? 0 : 1),
    sequence_id: ifAt('Demo', listedId('sequence', 0)),
    event_schedule_id: ifAt('Discovery', listedId('event_schedule', 0)),
    contact_list_id: ifAt('Pilot', PILOT_CUSTOMERS),
    email_account_id: listedId('email_account', isNew ? 0 : 1)
  }
}

function mailbox(name: string, display_name: string): Omit<ObjectRecords['email_account'], 'id'> {
  const email = `${name}@fernhollow.example`
  // There is no id in it, because the place in `email_account` decides that: `deal` takes 0 for
  // new firms and 1 for the customer.
  return { email, primary_email: email, display_name, first_name: null, last_name: null, status: 'READY', archived_at: null }
}
