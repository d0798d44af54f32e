/*
 * Goes through what can be done from the header of a meeting: linking, sharing, copying,
 * rewriting, restricting and deleting, and also sending a bot. All tests share one backend, one
 * app and one page, so each begins by opening the meeting or page it needs. They act on the page
 * and then check the backend's records, or the browser tab that the app has opened.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { addMeeting } from '../backend/meetings/new-meeting.ts'
import { startBackend } from '../backend/start-backend.ts'
import { stableId } from '../backend/team/stable-id.ts'
import { DefaultBrowser } from './support/default-browser.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage, passVideoQuestion } from './support/open-home-page.ts'
import { openMeeting } from './support/planned-meeting.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
const meetings = backend.records.of('meeting')
const home = signedInHome(backend)
const browser = new DefaultBrowser(home, backend.origin)
const environment = { ...addressesOf(backend), ...sound.environment }
const app = new RunningApp({ home, environment })
/**
 * A meeting with a recording, organized by the signed-in user. Several tests open it, so what one
 * changes in it the next will find.
 */
const recorded = meetings.find(({ is_recorded, organizer_user_id }) => is_recorded === true && organizer_user_id === stableId('mara'))!
let page: Page

/**
 * A bounding box is null for something that is not visible. This is the type without the null.
 */
type Box = NonNullable<Awaited<ReturnType<Locator['boundingBox']>>>

beforeAll(async () => {
  // The helpers below read `page` when they are called, so they can be defined before it is set.
  page = await app.mainPage()
  await openHomePage(page)
})
afterAll(async () => {
  await browser.close()
  await app.quit()
  await Promise.all([backend.close(), sound.stop()])
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const show = (meetingId: string) => openMeeting(page, meetingId)
/**
 * Goes straight into the records without passing through the app, starts now and has no calendar
 * event.
 */
const addAdhocMeeting = (title: string) =>
  addMeeting(backend.records, stableId('mara'), { title, origin_platform: 'DESKTOP', starts_at: new Date().toISOString() })

/**
 * The action may be just a part of the item's name, but it has to fit one item alone, or the click
 * fails.
 */
async function choose(action: string): Promise<void> {
  await button('More meeting actions').click()
  await page.getByRole('menuitem', { name: action }).click()
}

it('links a meeting to its calendar event, which brings its title, people and account, and to records chosen by hand', async () => {
  const { id } = addAdhocMeeting('Untitled meeting')
  await show(id)
  await button('Open meeting details').click()
  await button('Link event').click()
  await page.getByPlaceholder('Search calendar events...').fill('getting to know')
  // Without a name this fits every option, and a click refuses more than one. The search text must
  // therefore leave a single event.
  await page.getByRole('option').click()
  await page.getByRole('img', { name: 'Account linked from an accepted suggestion' }).waitFor()
  await eventually(async () => (await page.getByTestId('meeting-title-input').inputValue()).startsWith('Haldane Plastics'))

  await button('Add opportunity').click()
  await page.getByRole('option', { name: 'Tidewell: two warehouses' }).click()
  await button('View Tidewell: two warehouses opportunity').click()
  await (await browser.tab(`${backend.origin}/opportunities/`)).getByRole('heading', { name: 'Tidewell: two warehouses' }).waitFor()

  await button('Add to contacts').first().click()
  await button('Create new contact').click()
  await page.getByText('Contact created').waitFor()
  // Unlinking takes the event away but not what came with it: the account is still there to be
  // removed by hand in the next step.
  await button('Change linked event').click()
  await button('Unlink').click()
  await button('Link event').waitFor()

  await button('Remove Haldane Plastics account from meeting').click()
  await button('Remove').click()
  // The dialog has to be gone before the records are read, or the account might still be on the
  // meeting.
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  // The opportunity chosen by hand outlives both removals. Other opportunities may stand beside
  // it, but the list of accounts has to be empty.
  expect(meetings.get(id)).toMatchObject({ account_id_list: [], pipeline_id_list: expect.arrayContaining([stableId('deal tidewell')]) })
})

it('hands out a link that shows the meeting to anybody, and opens the meeting in the browser', async () => {
  await show(recorded.id)
  await button('Create and copy public meeting link').click()
  await button('Copy public meeting link').waitFor()
  await button('Back to home').click()
  // The page may write to the clipboard but not read it, so the link is pasted.
  await button('Record with bot').click()
  await page.keyboard.press('Control+v')
  // An empty field gives an empty string, which is falsy, so this waits until the paste has
  // arrived.
  const link = await eventually(() => page.getByPlaceholder('Paste Zoom, Meet, or Teams link').inputValue())
  await page.keyboard.press('Escape')
  // A plain request without the app's session must get the meeting. `[^]*` also runs across line
  // breaks, so the three pieces only have to come in this order.
  expect(await (await fetch(link)).text()).toMatch(/<h1>Call on [^]*Transcript[^]*Pellworth is close/)

  await show(recorded.id)
  await choose('Open in browser')
  await (await browser.tab(`${backend.origin}/meetings/`)).getByRole('heading', { name: 'Transcript' }).waitFor()
})

it('copies the summary, and has it written anew around what was typed there', async () => {
  await show(recorded.id)
  const views = backend.records.of('note_view')
  // Joins the ids of the current versions of all notes into one string, so that a new version of
  // any of them shows as a difference: `a,b` becomes `a,c`.
  const revisions = () =>
    views
      .all()
      .map(({ current_history_id }) => current_history_id)
      .join()
  const typed = () => views.find(({ content }) => content!.includes('Call 555-0134'))
  await page.locator('.ProseMirror:visible').getByRole('heading').first().click()
  await page.keyboard.press('End')
  await page.keyboard.type('\nCall 555-0134')
  // The typed line has to be saved before the versions are noted. Otherwise the saving itself
  // would change them and pass for the new summary.
  await eventually(typed)
  const before = revisions()
  await choose('Copy summary')
  const notice = page.locator('[data-sonner-toast]', { hasText: 'Summary copied' })
  // The notice has to begin to the right of the dock's right edge. With a dock at 300 that is 400
  // wide, it must start beyond 700.
  const [{ x: left }, dock] = (await Promise.all([notice.boundingBox(), page.getByTestId('dock-shell').boundingBox()])) as [Box, Box]
  expect(left, 'It covers nothing that is read or written').toBeGreaterThan(dock.x + dock.width)
  await choose('Regenerate summary')
  await eventually(() => revisions() !== before)
  // The typed line has to stay between the first heading and its list, where it was put, with
  // nothing else in between.
  expect(typed()?.content).toMatch(/^## .*\n\nCall 555-0134\n\n- /)
  // A trial click does all the waiting of a click but does not press, so the header is ready for
  // use again and no menu opens.
  await button('More meeting actions').click({ trial: true })
  expect(meetings.get(recorded.id)?.title).toBe(recorded.title)
})

it('takes no question along to the next meeting', async () => {
  const { id } = addAdhocMeeting('Salary talk')
  await show(id)
  await page.getByTestId('meeting-title-input').waitFor()
  await button('Team accessible. Change meeting access').click()
  await page.getByRole('menuitemradio', { name: 'Private' }).click()
  await eventually(() => meetings.get(id)?.is_private)
  await choose('Delete meeting')
  // The question is left unanswered on purpose, and the test moves on with it still open.
  await page.getByRole('alertdialog', { name: 'Delete this meeting?' }).waitFor()

  await show(recorded.id)
  // Opening and closing a menu on the second meeting shows that its header is in use. The count
  // that follows is then not taken before the page is there.
  await button('Team accessible. Change meeting access').click()
  await page.keyboard.press('Escape')
  expect(await page.getByRole('alertdialog').count()).toBe(0)
})

it('sends the bot to a pasted link', async () => {
  await openHomePage(page)
  await button('Record with bot').click()
  await page.getByPlaceholder('Paste Zoom, Meet, or Teams link').fill('https://zoom.us/j/42')
  await page.keyboard.press('Enter')
  await page.getByText('Bot scheduled to join meeting').waitFor()
  // The record is found by the pasted link, and the page must have moved on to that same meeting.
  const { id } = meetings.find(({ meeting_url }) => meeting_url === 'https://zoom.us/j/42')!
  expect(page.url()).toContain(`/meetings/${id}`)
})

it('stops and deletes a new note in the middle of its recording', async () => {
  await openHomePage(page)
  await button('New note').click()
  const getState = () => page.evaluate(() => window.desktopBridge.recording.getState())
  // There is no id until the meeting has been made, so this waits for one.
  const meetingId = await eventually(async () => (await getState()).currentMeetingId)
  // Waits until the button could be pressed, without stopping the recording. The deletion is meant
  // to meet a recording that is still going on.
  await button('Stop').click({ trial: true })
  await page.getByTestId('meeting-privacy-flyout-trigger').waitFor({ state: 'detached' })
  await choose('Delete meeting')
  await button('Stop and delete').click()
  await passVideoQuestion(page)
  expect(meetings.get(meetingId)).toBeUndefined()
  expect((await getState()).isRecording).toBe(false)
})
