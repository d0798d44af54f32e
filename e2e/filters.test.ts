/*
 * Drives the real app window against a backend in the same process and checks which of eight
 * seeded meetings stay listed under a filter. The records are laid out while the module loads;
 * beforeAll then opens the home page and sets the page's clock to the backend's. The tests share
 * that one page, so they run in order and leave it without filters for the next. The table of
 * cases holds steps that set an operator, may enter a value, and name the letters that must
 * remain. The helpers work on whatever panel is open, so a step ends with nothing above it.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest'
import { addMeeting } from '../backend/meetings/new-meeting.ts'
import { meetingViewSchema } from '../backend/metadata/meeting-view-schema.ts'
import { startBackend } from '../backend/start-backend.ts'
import { stableId } from '../backend/team/stable-id.ts'
import { openHomePage } from './support/open-home-page.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

// There 30 March 2025 had 23 hours, and 26 October 2025 had 25.
const TZ = (process.env.TZ = 'Europe/Berlin')
// The backend and the page both live on the Monday after, whenever this runs.
const NOW = new Date('2025-10-27T12:00')
// Only Date is replaced, so timeouts and polling run at their normal pace while the clock moves on
// from NOW. This stands before startBackend, so that a date the backend takes while starting is
// already the false one. NOW has no zone in its text and is read as Berlin time, because TZ was
// set first.
vi.useFakeTimers({ toFake: ['Date'], now: NOW, shouldAdvanceTime: true })
const backend = await startBackend()
const app = new RunningApp({ home: signedInHome(backend), environment: { KIROA_WEBAPP_URL: backend.origin, TZ } })
let page: Page

/** Each meeting goes by a letter. */
const MEETINGS: [letter: string, title: string, start: string, account?: string, more?: object][] = [
  ['a', 'Pilot plan', '2025-03-29T23:59', 'tidewell', { meeting_platform: 'Zoom', description: 'Bring the numbers' }],
  ['b', 'Demo', '2025-03-30T00:00', 'oakrow', { meeting_platform: 'Google Meet', owner_user_id: stableId('tomas') }],
  ['c', 'Demo again', '2025-03-30T23:59', 'pellworth', { is_no_show: true }],
  ['d', 'After the demo', '2025-03-31T00:00', 'kestrel', { invitee_contact_id_list: [stableId('aisha')] }],
  ['e', 'Renewal', '2025-10-26T23:30', 'northmoor'],
  ['f', 'Hiring', '2025-10-27T00:00'],
  ['g', 'At midnight', '2025-10-26T00:00', undefined, { ended_at: null }],
  ['h', 'Late call', '2025-10-25T23:59', undefined, { started_at: null, is_no_show: null }]
]

/**
 * The backend brings meetings of its own. Without a recording and a transcript they stay out of
 * the list, which leaves the eight added below.
 */
const meetings = backend.records.of('meeting')
for (const { id } of meetings.all()) meetings.change(id, { is_recorded: false, has_transcript: false })
// The texts have no zone and are read as Berlin time, so 2025-03-30T00:00 is saved as
// 2025-03-29T23:00Z, and 2025-03-30T23:59 as 21:59Z. The times sit at the edges of the two odd
// days. If a day were counted as 24 hours from midnight, 30 March would reach to 01:00 on the 31st
// and take in d, and 26 October would end at 23:00 and lose e.
for (const [id, title, start, account, more] of MEETINGS) {
  const time = new Date(start).toISOString()
  const times = { starts_at: time, ends_at: time, started_at: time, ended_at: time }
  // f, g and h have no account and so get neither list, which is what the blank steps of the
  // account and opportunity fields rest on. The deal's id is made from the same text as in the
  // loop over CLOSE_DATES.
  const related = account ? { account_id_list: [stableId(account)], pipeline_id_list: [stableId(`deal ${account}`)] } : {}
  // The extra fields are spread last so that they can take back a time: g loses ended_at and h
  // started_at, though both keep starts_at. That tells the three time fields apart, as 'is blank'
  // finds nothing for Starts at, h for Recording started and g for Recording ended.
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
/**
 * None of these is the day of the account's own meeting, so a filter that looked at the meeting's
 * time instead would list other letters: 30 March gives a here, but b and c by Starts at.
 */
const CLOSE_DATES = {
  tidewell: '2025-03-30',
  oakrow: '2025-03-29',
  pellworth: '2025-03-31',
  kestrel: '2025-10-26',
  northmoor: '2025-10-27'
}
for (const [account, expected_close_date] of Object.entries(CLOSE_DATES)) {
  backend.records.of('pipeline').change(stableId(`deal ${account}`), { expected_close_date })
}

/** In one step. The testing library's clock first stands at 1970, and a list that is asked for just then would be kept. */
function setClock(time: number): void {
  // Playwright sends the function to the page as text, so it can use its argument and the page's
  // globals, but nothing of this module. The real Date is kept because the global name means the
  // proxy from the assignment on.
  const RealDate = Date
  // A fixed distance, not a fixed time: the page's clock goes on ticking from the given moment.
  const shift = time - RealDate.now()
  const now = () => RealDate.now() + shift
  // A new Date() without arguments gets the shifted time, while new Date(text) goes through
  // untouched. The prototype read through the proxy is still the real one, so instanceof holds for
  // dates made before and after.
  globalThis.Date = new Proxy(RealDate, {
    construct: (_, given, kind) => Reflect.construct(RealDate, given.length > 0 ? given : [now()], kind),
    get: (_, key) => (key === 'now' ? now : Reflect.get(RealDate, key))
  })
}

beforeAll(async () => {
  page = await app.mainPage()
  // Hundreds of lists open and close here.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await openHomePage(page)
  // The clock is set last, as it lives in the loaded document and a reload would bring back the
  // real one. Date.now() is read in this process, where it is already false, and handed over as a
  // number.
  await page.evaluate(setClock, Date.now())
})
afterAll(async () => {
  await app.quit()
  await backend.close()
})

/**
 * The page is looked up at the call, since it has no value until beforeAll. Playwright ignores
 * exact for a regular expression; for a text it keeps 'Filters' from also finding 'Clear filters'.
 */
const button = (name: string | RegExp, within: Page | Locator = page) => within.getByRole('button', { name, exact: true })
/**
 * A dialog that is closing may still stand in the page, but no longer as open. backToPanel counts
 * by role alone, because it has to wait for such leftovers, too.
 */
const openLayers = () => page.locator('[role=dialog][data-state=open]')
/**
 * The heading of level 3 tells the panel from the calendars and lists that open out of it.
 */
const panel = () => openLayers().filter({ has: page.getByRole('heading', { level: 3 }) })
const option = (name: string) =>
  page
    .locator('[data-state=open]')
    .getByRole('option')
    .filter({ has: page.getByText(name, { exact: true }) })

async function expectListed(letters: string, message?: string): Promise<void> {
  const listed = async () => {
    // 'meeting-row-' has 12 characters, so 'meeting-row-b' gives 'b'. evaluateAll does not wait
    // for a row, so an empty list reads as '' and can be expected like a full one.
    const ids = await page.locator('li[data-testid^=meeting-row-]').evaluateAll((rows) => rows.map((row) => row.dataset.testid!.slice(12)))
    // Sorted, so the order on the page does not count, and the expected letters have to be written
    // in alphabetical order.
    return ids.sort().join('')
  }
  await expect.poll(listed, { interval: 20, message }).toBe(letters)
}

/** Closes whatever has opened from the panel. */
async function backToPanel(): Promise<void> {
  // With just the panel open, Escape would close the panel itself, so it is pressed only if a
  // second layer is there.
  if ((await openLayers().count()) > 1) await page.keyboard.press('Escape')
  await expect.poll(() => page.getByRole('dialog').count(), { interval: 20 }).toBe(1)
}

/**
 * 'Opportunity > Outreach > Sequence' becomes three clicks, one for each level of the menu.
 */
async function addField(path: string): Promise<void> {
  await button(/^(Filters|Add filter)$/).click()
  for (const name of path.split(' > ')) await option(name).click()
  await panel().waitFor()
}

/**
 * The row counts the conditions in the panel from 0. The list of operators is closed again at the
 * end, as the next step expects nothing above the panel.
 */
async function chooseOperator(operator: string, row = 0): Promise<void> {
  await panel().getByRole('combobox', { name: 'Select operator...' }).nth(row).click()
  await option(operator).click()
  await backToPanel()
}

/**
 * A click on the page's heading closes the panel, and the wait makes sure that no dialog still
 * lies over the button. Waiting for the full list at the end gives the next test a known start.
 */
async function clearFilters(): Promise<void> {
  if (await panel().isVisible()) await page.getByRole('heading', { name: 'Past meetings', exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await button('Clear filters').first().click()
  await expectListed('abcdefgh')
}

type Entry = () => Promise<void>
/**
 * The last part of the last condition, be it a text field or a button that opens a list or a
 * calendar. It is found anew at each call, so it follows when a condition is added.
 */
const valueControl = () => panel().locator('.divide-x > :last-child').last().locator('button, input').first()
/**
 * Entries are built together with CASES, before page has a value, so what touches the page has to
 * stay inside the inner function. The keys go one by one, as from a person, so that what the field
 * does between two keys is tried as well.
 */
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
/**
 * The list has to stay open between two choices. It may be left open at the end, and the
 * backToPanel of the step closes it.
 */
const pick =
  (...names: string[]) =>
  async () => {
    await valueControl().click()
    for (const name of names) await option(name).click()
  }
/**
 * Works for days whose English ending is 'th', such as 26 and 30; for 1, 22 or 31 the pattern
 * would find no button.
 */
const day = (month: string, date: number) => async () => {
  await valueControl().click()
  // Where the value opens on ready-made choices, the calendar is one button further, named 'Pick a
  // date' or by the date already chosen.
  if (await openLayers().getByText('Fixed date').isVisible()) await button(/Pick a date|2025/, openLayers().last()).click()
  // The calendar may open on another month, so year and month are set before the day is looked
  // for. 'Mar' finds March by a part of its name, here and in the pattern for the day.
  for (const [label, name] of [
    ['Year', '2025'],
    ['Month', month]
  ] as const) {
    await page.getByRole('combobox', { name: label }).click()
    await page.getByRole('option', { name }).click()
  }
  await button(new RegExp(`${month}\\w* ${date}th, 2025`)).click()
  // A chosen day has to close the calendar by itself; nothing is pressed for it here.
  await expect.poll(() => openLayers().count()).toBe(1)
}

/** A click on an end of the range that the calendar shows leaves just that day. */
const onlyDay = (date: number) => async () => {
  await valueControl().click()
  const cell = button(new RegExp(`October ${date}th, 2025`)).first()
  await cell.click()
  await cell.click()
}

/** Without an entry the value stays from the step before. */
type Step = [operator: string, expected: string, entry?: Entry]

/** For a field that just the meetings without an account lack. */
const BLANK_WITHOUT_ACCOUNT: Step[] = [
  ['is blank', 'fgh'],
  ['is not blank', 'abcde']
]

// Steps that follow one another expect different meetings, so none passes on the list of the one before.
const CASES = {
  Title: [
    ['equals', 'b', type('Demo')],
    ['does not equal', 'acdefgh'],
    ['includes', 'bcd'],
    ['excludes', 'aefgh'],
    ['starts with', 'bc'],
    ['ends with', 'bd'],
    ['is any of', 'bf', list('Demo', 'Hiring')],
    ['is none of', 'acdegh'],
    ['is blank', ''],
    ['is not blank', 'abcdefgh']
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
    ['is before', 'abcdegh', pick('Today')],
    ['is after', 'f', pick('Yesterday')],
    ['is on or before', 'abcdegh', pick('Yesterday')],
    ['is on or after', 'efg', pick('Yesterday')],
    ['is within', 'eg', pick('Yesterday')],
    ['is within', 'efgh', pick('Last 7 days')],
    ['is within', 'egh', pick('Last week')],
    ['is within', 'efgh', pick('Custom')],
    ['is within', 'eg', onlyDay(26)],
    ['is blank', ''],
    ['is not blank', 'abcdefgh']
  ],
  'Recording started': [
    ['is within', 'f', pick('Today')],
    ['equals', 'eg', day('Oct', 26)],
    ['does not equal', 'abcdfh'],
    ['is before', 'abcd'],
    ['is after', 'f'],
    ['is on or before', 'abcdeg'],
    ['is on or after', 'efg'],
    ['is blank', 'h'],
    ['is not blank', 'abcdefg']
  ],
  'Recording ended': [
    ['is within', 'efh', pick('This month')],
    ['equals', 'e', day('Oct', 26)],
    ['does not equal', 'abcdfgh'],
    ['is before', 'abcdh'],
    ['is after', 'f'],
    ['is on or before', 'abcdeh'],
    ['is on or after', 'ef'],
    ['is blank', 'g'],
    ['is not blank', 'abcdefh']
  ],
  'Opportunity > Close date': [
    ['is within', 'd', pick('Yesterday')],
    ['equals', 'a', day('Mar', 30)],
    ['does not equal', 'bcdefgh'],
    ['is before', 'b'],
    ['is after', 'cde'],
    ['is on or before', 'ab'],
    ['is on or after', 'acde'],
    ...BLANK_WITHOUT_ACCOUNT
  ],
  'Account > Employees': [
    ['equals', 'a', type('840')],
    ['does not equal', 'bcdefgh'],
    ['is greater than', 'bd'],
    ['is less than', 'ce'],
    ['is greater or equal to', 'abd'],
    ['is less or equal to', 'ace'],
    ...BLANK_WITHOUT_ACCOUNT
  ],
  'Opportunity > Amount': [
    ['equals', 'e', type('61000')],
    ['does not equal', 'abcdfgh'],
    ['is greater than', 'bd'],
    ['is less than', 'ac'],
    ['is greater or equal to', 'bde'],
    ['is less or equal to', 'ace'],
    ...BLANK_WITHOUT_ACCOUNT
  ],
  'Opportunity > Probability': [
    ['equals', 'b', type('27.5')],
    ['does not equal', 'acdefgh'],
    ['is greater than', 'ace'],
    ['is greater or equal to', 'abce'],
    ['is less or equal to', 'bd'],
    // Typed key by key, it must not become 455.
    ['is less than', 'abd', type('45.05')],
    ...BLANK_WITHOUT_ACCOUNT
  ],
  Platform: [
    ['includes any', 'ab', pick('Zoom', 'Google Meet')],
    ['excludes all', 'cdefgh'],
    ['is not blank', 'ab'],
    ['is blank', 'cdefgh']
  ],
  'No show': [
    ['includes any', 'c', pick('True')],
    ['excludes all', 'abdefgh'],
    ['is blank', 'h'],
    ['is not blank', 'abcdefg'],
    ['includes any', 'abdefg', pick('False')]
  ],
  Owner: [['includes any', 'b', pick('Tomás Reyes (tomas@fernhollow.example)')]],
  'Invited contacts': [['includes any', 'd', pick('Aisha Rahman')]],
  'Account > Account': [
    ['includes any', 'ab', pick('Tidewell Logistics', 'Oakrow Care Homes')],
    ['excludes all', 'cdefgh'],
    ...BLANK_WITHOUT_ACCOUNT
  ],
  'Account > Industry': [['includes any', 'c', pick('Food Production')]],
  'Account > Technologies': [
    ['includes any', 'acd', pick('SAP', 'Okta')],
    ['excludes all', 'befgh'],
    ['is blank', 'efgh'],
    ['is not blank', 'abcd']
  ],
  'Account > Locations': [['includes any', 'ab', list('Leeds')], ['excludes all', 'cdefgh'], ...BLANK_WITHOUT_ACCOUNT],
  'Account > Tier': [['includes any', 'bd', pick('Enterprise')], ['excludes all', 'acefgh'], ...BLANK_WITHOUT_ACCOUNT],
  'Account > Shifts': [['includes any', 'bde', pick('Weekend', 'On call')], ['excludes all', 'acfgh'], ...BLANK_WITHOUT_ACCOUNT],
  'Account > Stage': [['includes any', 'e', pick('Customer')]],
  'Account > List': [['includes any', 'a', pick('Logistics firms')]],
  'Opportunity > Opportunity': [['includes any', 'c', pick('Pellworth: night bakery')]],
  'Opportunity > Stage': [['includes any', 'ab', pick('Pilot', 'Demo')], ['excludes all', 'cdefgh'], ...BLANK_WITHOUT_ACCOUNT],
  'Opportunity > Pipeline': [
    ['includes any', 'abcde', pick('New business')],
    ['excludes all', 'fgh'],
    ...BLANK_WITHOUT_ACCOUNT.toReversed()
  ],
  'Opportunity > Product': [['includes any', 'd', pick('ShiftBoard Live')]],
  'Opportunity > Team': [['includes any', 'e', pick('Customer success')]],
  'Opportunity > Visible to': [['includes any', 'd', pick('Administrators')]],
  'Opportunity > Outreach > Sequence': [['includes any', 'b', pick('After a demo')]],
  'Opportunity > Outreach > Booking page': [['includes any', 'd', pick('30 minutes with Fernhollow')]],
  'Opportunity > Outreach > Contact list': [['includes any', 'a', pick('Pilot customers')]],
  'Opportunity > Outreach > Mailbox': [['includes any', 'e', pick('hello@fernhollow.example')]]
} satisfies Record<string, Step[]>

/** For each type of field, the case that goes through all its operators. */
const WHOLE_CASES = {
  TEXT: 'Title',
  'list of TEXT': 'Account > Locations',
  NUMERIC: 'Account > Employees',
  CURRENCY: 'Opportunity > Amount',
  PERCENT: 'Opportunity > Probability',
  TIMESTAMP: 'Starts at',
  LOCAL_DATE: 'Opportunity > Close date',
  TIME_OF_DAY: 'Recording started',
  LOCAL_TIME_OF_DAY: 'Recording ended',
  BOOLEAN_CHECKBOX: 'No show',
  DEFAULT_ENUM: 'Platform',
  SINGLE_SELECT: 'Account > Tier',
  'list of MULTI_SELECT': 'Account > Shifts',
  STAGE_LIST: 'Opportunity > Stage',
  OPPORTUNITY_PIPELINE: 'Opportunity > Pipeline',
  OBJECT_REFERENCE: 'Account > Account'
} satisfies Record<string, keyof typeof CASES>

async function offeredOperators(): Promise<string[]> {
  await panel().getByRole('combobox').first().click()
  // allInnerTexts takes what is there at that moment, so the wait for one known operator has to
  // come first. It rests on 'is blank' being offered for the field.
  await option('is blank').waitFor()
  const labels = await openLayers().getByRole('option').allInnerTexts()
  await backToPanel()
  return labels
}

/** Those of the texts that stand in a script which the page has loaded. */
async function loadedOf(texts: string[]): Promise<string[]> {
  const debuggerSession = await page.context().newCDPSession(page)
  const scriptIds: string[] = []
  // The listener has to be there before Debugger.enable, which also reports the scripts that were
  // parsed earlier.
  debuggerSession.on('Debugger.scriptParsed', ({ scriptId, url }) => url.endsWith('.js') && scriptIds.push(scriptId))
  await debuggerSession.send('Debugger.enable')
  const scripts = await Promise.all(scriptIds.map((scriptId) => debuggerSession.send('Debugger.getScriptSource', { scriptId })))
  await debuggerSession.detach()
  return texts.filter((text) => scripts.some(({ scriptSource }) => scriptSource.includes(text)))
}

/**
 * Looks at the middle of the element alone. Outside the window elementFromPoint gives null, and
 * contains(null) is false, so an element scrolled out of sight counts as covered.
 */
function isUncovered(locator: Locator): Promise<boolean> {
  return locator.evaluate((element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })
}

describe('the filters of the past meetings', () => {
  it('are loaded at the first press, keep a text that was typed just before a click elsewhere, and are changed at their badge', async () => {
    await expectListed('abcdefgh')
    // This has to be the first test to open the panel: once the panel's script is loaded it stays
    // loaded, and the check could not hold.
    expect(await loadedOf(['Add condition'])).toEqual([])
    await addField('Title')
    // The others are texts of the sorter, the advanced filter and the full row, which no screen shows.
    expect(await loadedOf(['Add condition', 'Remove sort', 'Clone group', 'Meeting thumbnail'])).toEqual(['Add condition'])

    // The text has only been typed when the mouse goes down near the right end of f's row.
    // mouse.click aims at a point, whatever lies there. The list must follow the text and the
    // address must stay that of the list, so the click has closed the panel without opening f.
    const row = (await page.getByTestId('meeting-row-f').boundingBox())!
    await page.keyboard.type('Demo')
    await page.mouse.click(row.x + row.width - 60, row.y + row.height / 2)
    await expectListed('b')
    expect(page.url()).toMatch(/#\/events$/)

    await button('Title equals Demo').click()
    await button('Add condition').click()
    await chooseOperator('starts with', 1)
    await type('Pilot')()
    // No title both equals 'Demo' and starts with 'Pilot', so And leaves an empty list; Or gives b
    // for the one and a for the other.
    await page.getByText('No matching past meetings').waitFor()
    await panel().getByRole('combobox', { name: 'And' }).click()
    await page.getByRole('option', { name: 'Or' }).click()
    await expectListed('ab')
    await page.keyboard.press('Escape')

    await addField('Platform')
    // The new value has the focus without a click. Closed while still empty, the filter is gone
    // again.
    await valueControl().and(page.locator(':focus')).waitFor()
    await page.keyboard.press('Escape')
    await button('Remove Platform filter').waitFor({ state: 'detached' })

    await addField('Invited contacts')
    await valueControl().click()
    await page.keyboard.type(' RAHM')
    await option('Dana Whitlock').waitFor({ state: 'detached' })
    await option('Aisha Rahman').click()
    // The title conditions let a and b through and the contact only d, so together they leave
    // nothing. With the Title filter removed, d comes back.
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

  it('keep a new badge and the whole calendar in sight in the smallest window', async () => {
    const size = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
    // Registered before the change, so the later tests get their window back even if this one
    // fails.
    onTestFinished(() => page.setViewportSize(size))
    await page.setViewportSize({ width: 820, height: 520 })
    // The button is the last thing in sight.
    await button('Filters').evaluate((filters) => filters.scrollIntoView({ block: 'end' }))
    const before = await button('Filters').boundingBox()
    await addField('Starts at')
    await expect.poll(() => isUncovered(button('Remove Starts at filter'))).toBe(true)
    await valueControl().click()
    for (const name of ['Today', 'This month']) await expect.poll(() => isUncovered(option(name))).toBe(true)
    await option('Custom').click()
    // The calendar shows two months, and its first and last day stand for the whole.
    for (const name of [/October 1st/, /November 30th/]) await expect.poll(() => isUncovered(button(name))).toBe(true)
    await backToPanel()
    await clearFilters()
    // The page had moved up for them.
    expect(await button('Filters').boundingBox()).toEqual(before)
  })

  it('are still there after a look at one of the meetings', async () => {
    await addField('Title')
    await chooseOperator('includes')
    await type('Demo')()
    await expectListed('bcd')
    await page.keyboard.press('Escape')
    await page.getByTestId('meeting-row-b').click()
    await button('Back to home').click()
    await expectListed('bcd')
    await button('Title includes Demo').waitFor()
    // The filters come back as badges, but the panel must not open again with them.
    expect(await page.getByRole('dialog').count()).toBe(0)
    await clearFilters()
  })

  it('are tried on every type of field that the backend has', () => {
    // A type that the backend gains makes this fail until WHOLE_CASES names a case for it. A list
    // counts as a type of its own, so 'list of TEXT' stands beside 'TEXT'.
    const types = Object.values(meetingViewSchema.field_descriptors).map(
      ({ field_type, is_list }) => (is_list ? 'list of ' : '') + field_type
    )
    expect(new Set(Object.keys(WHOLE_CASES))).toEqual(new Set(types))
  })

  it.each(Object.entries<Step[]>(CASES))('find the right meetings by %s', async (path, steps) => {
    await addField(path)
    // For a case in WHOLE_CASES, the operators that the app offers must all occur in its steps.
    // For the others toTry is empty, and arrayContaining([]) accepts whatever they have.
    const toTry = Object.values<string>(WHOLE_CASES).includes(path) ? await offeredOperators() : []
    expect(steps.map(([operator]) => operator)).toEqual(expect.arrayContaining(toTry))
    for (const [index, [operator, expected, entry]] of steps.entries()) {
      // A new field starts with an operator already set, so it is changed only if the step names
      // another. The value has to outlive that change: for Title, 'Demo' is typed once and serves
      // the steps from 'equals' to 'ends with'.
      if ((await panel().getByRole('combobox').first().innerText()) !== operator) await chooseOperator(operator)
      await entry?.()
      await expectListed(expected, `step ${index + 1}, ${operator}`)
      await backToPanel()
    }
    await clearFilters()
    expect(await panel().count()).toBe(0)
  })
})
