import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { addMeeting } from '../backend/meetings/new-meeting.ts'
import { startBackend } from '../backend/start-backend.ts'
import { stableId } from '../backend/team/stable-id.ts'
import { openHomePage } from './support/open-home-page.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

// There 30 March 2025 had 23 hours, and 26 October 2025 had 25.
const TZ = (process.env.TZ = 'Europe/Berlin')
const backend = await startBackend()
const app = new RunningApp({ home: signedInHome(backend), environment: { KIROA_WEBAPP_URL: backend.origin, TZ } })
let page: Page

const dayAt = (offset: number, hour: number) => {
  const day = new Date()
  day.setDate(day.getDate() + offset)
  return new Date(day.setHours(hour, 0, 0, 0))
}

/** Each meeting goes by a letter. */
const MEETINGS: [letter: string, title: string, start: string | Date, account?: string, more?: object][] = [
  ['a', 'Pilot plan', '2025-03-29T23:59', 'tidewell', { meeting_platform: 'Zoom', description: 'Bring the numbers' }],
  ['b', 'Demo', '2025-03-30T00:00', 'oakrow', { meeting_platform: 'Google Meet', owner_user_id: stableId('tomas') }],
  ['c', 'Demo again', '2025-03-30T23:59', 'pellworth', { is_no_show: true }],
  ['d', 'After the demo', '2025-03-31T00:00', 'kestrel', { invitee_contact_id_list: [stableId('aisha')] }],
  ['e', 'Renewal', '2025-10-26T23:30', 'northmoor'],
  ['f', 'Hiring', '2025-10-27T00:00'],
  ['g', 'Last night', dayAt(-1, 23)],
  ['h', 'At midnight', dayAt(0, 0)]
]

const meetings = backend.records.of('meeting')
for (const { id } of meetings.all()) meetings.change(id, { is_recorded: false, has_transcript: false })
for (const [id, title, start, account, more] of MEETINGS) {
  const time = new Date(start).toISOString()
  const times = { starts_at: time, ends_at: time, started_at: time, ended_at: time }
  const related = account ? { account_id_list: [stableId(account)], pipeline_id_list: [stableId(`deal ${account}`)] } : {}
  addMeeting(backend.records, stableId('mara'), {
    id,
    title,
    meeting_status: 'completed',
    is_recorded: true,
    has_transcript: true,
    ...times,
    ...related,
    ...more
  })
}
backend.records.of('pipeline').change(stableId('deal tidewell'), { expected_close_date: '2025-03-30' })

beforeAll(async () => {
  page = await app.mainPage()
  page.setDefaultTimeout(15_000)
  // Hundreds of lists open and close here.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openHomePage(page)
})
afterAll(async () => {
  await app.quit()
  await backend.close()
})

const button = (name: string | RegExp, within: Page | Locator = page) => within.getByRole('button', { name, exact: true })
const openLayers = () => page.locator('[role=dialog][data-state=open]')
const panel = () => openLayers().filter({ has: page.getByRole('heading', { level: 3 }) })
const option = (name: string) =>
  page
    .locator('[data-state=open]')
    .getByRole('option')
    .filter({ has: page.getByText(name, { exact: true }) })

async function expectListed(letters: string, message?: string): Promise<void> {
  const listed = async () => {
    const ids = await page.locator('li[data-testid^=meeting-row-]').evaluateAll((rows) => rows.map((row) => row.dataset.testid!.slice(12)))
    return ids.sort().join('')
  }
  await expect.poll(listed, { timeout: 15_000, interval: 20, message }).toBe(letters)
}

/** Closes whatever has opened from the panel. */
async function backToPanel(): Promise<void> {
  if ((await openLayers().count()) > 1) await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('dialog').count(), { timeout: 15_000, interval: 20 }).toBe(1)
}

async function addField(path: string): Promise<void> {
  await button(/^(Filters|Add filter)$/).click()
  for (const name of path.split(' > ')) await option(name).click()
  await panel().waitFor()
}

async function chooseOperator(operator: string, row = 0): Promise<void> {
  await panel().getByRole('combobox', { name: 'Select operator...' }).nth(row).click()
  await option(operator).click()
  await backToPanel()
}

async function clearFilters(): Promise<void> {
  if (await panel().isVisible()) await page.getByRole('heading', { name: 'Past meetings', exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await button('Clear filters').first().click()
  await expectListed('abcdefgh')
}

type Entry = () => Promise<void>
const valueControl = () => panel().locator('.divide-x > :last-child').last().locator('button, input').first()
const type = (text: string) => async () => {
  await valueControl().fill('')
  await valueControl().pressSequentially(text)
  await valueControl().blur()
}
const list =
  (...texts: string[]) =>
  async () => {
    await valueControl().click()
    for (const text of texts) {
      await page.getByRole('textbox', { name: 'Add new item' }).fill(text)
      await page.keyboard.press('Enter')
    }
  }
const pick =
  (...names: string[]) =>
  async () => {
    await valueControl().click()
    for (const name of names) await option(name).click()
  }
const day = (month: string, date: number) => async () => {
  await valueControl().click()
  if (await openLayers().getByText('Fixed date').isVisible()) await button(/Pick a date|2025/, openLayers().last()).click()
  for (const [label, name] of [
    ['Year', '2025'],
    ['Month', month]
  ] as const) {
    await page.getByRole('combobox', { name: label }).click()
    await page.getByRole('option', { name }).click()
  }
  await button(new RegExp(`${month}\\w* ${date}th, 2025`)).click()
  await expect.poll(() => openLayers().count(), { timeout: 15_000 }).toBe(1)
}

/** Without an entry the value stays from the step before. */
type Step = [operator: string, expected: string, entry?: Entry]

// Steps that follow one another expect different meetings, so none passes on the list of the one before.
const CASES: Record<string, Step[]> = {
  Title: [
    ['equals', 'b', type('Demo')],
    ['does not equal', 'acdefgh'],
    ['includes', 'bcd'],
    ['excludes', 'aefgh'],
    ['starts with', 'bc'],
    ['ends with', 'bd'],
    ['is any of', 'bf', list('Demo', 'Hiring')],
    ['is none of', 'acdegh'],
    ['is blank', '']
  ],
  Description: [
    ['is not blank', 'a'],
    ['is blank', 'bcdefgh']
  ],
  'Starts at': [
    ['equals', 'bc', day('Mar', 30)],
    ['does not equal', 'adefgh'],
    ['is before', 'a'],
    ['is after', 'defgh'],
    ['is on or before', 'abc'],
    ['is on or after', 'bcdefgh'],
    ['is after', 'fgh', day('Oct', 26)],
    ['equals', 'e'],
    ['is on or before', 'abcde'],
    ['is before', 'abcdefg', pick('Today')],
    ['is after', 'h', pick('Yesterday')],
    ['is on or before', 'abcdefg', pick('Yesterday')],
    ['is on or after', 'gh', pick('Yesterday')],
    ['is within', 'g', pick('Yesterday')],
    ['is within', 'gh', pick('Last 7 days')],
    ['is within', 'h', pick('Today')],
    ['is within', 'gh', pick('Custom')],
    ['is blank', '']
  ],
  'Recording started': [['is within', 'h', pick('Today')]],
  'Recording ended': [['is within', 'g', pick('Yesterday')]],
  'Opportunity > Close date': [
    ['equals', 'a', day('Mar', 30)],
    ['is after', 'bcde'],
    ['is on or before', 'a'],
    ['is not blank', 'abcde']
  ],
  'Account > Employees': [
    ['equals', 'a', type('840')],
    ['does not equal', 'bcdefgh'],
    ['is greater than', 'bd'],
    ['is less than', 'ce'],
    ['is greater or equal to', 'abd'],
    ['is less or equal to', 'ace'],
    ['is blank', 'fgh'],
    ['is not blank', 'abcde']
  ],
  'Opportunity > Amount': [['is greater than', 'bd', type('61000')]],
  // Typed key by key, it must not become 455.
  'Opportunity > Probability': [['is less than', 'abd', type('45.05')]],
  Platform: [
    ['includes any', 'ab', pick('Zoom', 'Google Meet')],
    ['excludes all', 'cdefgh'],
    ['is not blank', 'ab'],
    ['is blank', 'cdefgh']
  ],
  'No show': [
    ['includes any', 'c', pick('True')],
    ['excludes all', 'abdefgh'],
    ['is blank', '']
  ],
  Owner: [['includes any', 'b', pick('Tomás Reyes (tomas@fernhollow.example)')]],
  'Invited contacts': [['includes any', 'd', pick('Aisha Rahman')]],
  'Account > Account': [
    ['includes any', 'ab', pick('Tidewell Logistics', 'Oakrow Care Homes')],
    ['excludes all', 'cdefgh'],
    ['is blank', 'fgh'],
    ['is not blank', 'abcde']
  ],
  'Account > Industry': [['includes any', 'c', pick('Food Production')]],
  'Account > Technologies': [
    ['includes any', 'acd', pick('SAP', 'Okta')],
    ['excludes all', 'befgh'],
    ['is blank', 'efgh'],
    ['is not blank', 'abcd']
  ],
  'Account > Locations': [
    ['includes any', 'ab', list('Leeds')],
    ['excludes all', 'cdefgh']
  ],
  'Account > Tier': [
    ['includes any', 'bd', pick('Enterprise')],
    ['excludes all', 'acefgh']
  ],
  'Account > Shifts': [
    ['includes any', 'bde', pick('Weekend', 'On call')],
    ['excludes all', 'acfgh']
  ],
  'Account > Stage': [['includes any', 'e', pick('Customer')]],
  'Account > List': [['includes any', 'a', pick('Logistics firms')]],
  'Opportunity > Opportunity': [['includes any', 'c', pick('Pellworth: night bakery')]],
  'Opportunity > Stage': [
    ['includes any', 'ab', pick('Pilot', 'Demo')],
    ['excludes all', 'cdefgh']
  ],
  'Opportunity > Pipeline': [
    ['includes any', 'abcde', pick('New business')],
    ['excludes all', 'fgh']
  ],
  'Opportunity > Product': [['includes any', 'd', pick('ShiftBoard Live')]],
  'Opportunity > Team': [['includes any', 'e', pick('Customer success')]],
  'Opportunity > Visible to': [['includes any', 'd', pick('Administrators')]],
  'Opportunity > Outreach > Sequence': [['includes any', 'b', pick('After a demo')]],
  'Opportunity > Outreach > Booking page': [['includes any', 'd', pick('30 minutes with Fernhollow')]],
  'Opportunity > Outreach > Contact list': [['includes any', 'a', pick('Pilot customers')]],
  'Opportunity > Outreach > Mailbox': [['includes any', 'e', pick('hello@fernhollow.example')]]
}

describe('the filters of the past meetings', () => {
  it('are loaded at the first press, keep a text that was typed just before a click elsewhere, and are changed at their badge', async () => {
    const requested: string[] = []
    await expectListed('abcdefgh')
    page.on('request', (request) => requested.push(request.url()))
    await addField('Title')
    expect(requested.join()).toContain('past-meetings-toolbar')
    expect(requested.join()).not.toMatch(/sorter|advanced|past-meeting-row/)

    await page.keyboard.press('Tab')
    await page.keyboard.press('Tab')
    await page.keyboard.type('Demo')
    await page.getByRole('heading', { name: 'Past meetings', exact: true }).click()
    await expectListed('b')

    await button('Title equals Demo').click()
    await button('Add condition').click()
    await chooseOperator('starts with', 1)
    await type('Pilot')()
    await page.getByText('No matching past meetings').waitFor()
    await panel().getByRole('combobox', { name: 'And' }).click()
    await page.getByRole('option', { name: 'Or' }).click()
    await expectListed('ab')
    await page.keyboard.press('Escape')

    await addField('Platform')
    await page.keyboard.press('Escape')
    await button('Remove Platform filter').waitFor({ state: 'detached' })

    await addField('Invited contacts')
    await valueControl().click()
    await page.keyboard.type(' RAHM')
    await option('Dana Whitlock').waitFor({ state: 'detached' })
    await option('Aisha Rahman').click()
    await expectListed('')
    await backToPanel()
    await page.keyboard.press('Escape')
    await button('Remove Title filter').click()
    await expectListed('d')
    await button('Invited contacts includes any Aisha Rahman').waitFor()

    await addField('No show')
    await button('is blank').click()
    await page.getByTestId('clear-meeting-filters').waitFor()
    await page.keyboard.press('Escape')
    await page.getByTestId('clear-meeting-filters').click()
    await expectListed('abcdefgh')
    await button('Filters').waitFor()
  })

  it.each(Object.entries(CASES))('find the right meetings by %s', { timeout: 180_000 }, async (path, steps) => {
    await addField(path)
    for (const [index, [operator, expected, entry]] of steps.entries()) {
      if ((await panel().getByRole('combobox').first().innerText()) !== operator) await chooseOperator(operator)
      await entry?.()
      await expectListed(expected, `step ${index + 1}, ${operator}`)
      await backToPanel()
    }
    await clearFilters()
    expect(await panel().count()).toBe(0)
  })
})
