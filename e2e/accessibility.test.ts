/*
 * Walks through the app's views in a running app and collects accessibility faults, then uses the
 * keyboard alone for a whole recording. The tests share one backend and one virtual sound, while
 * start gives each its own app, page and empty list of faults. In the first three tests, check
 * adds to that list as the views go by, and the expectation at the end shows the faults of all of
 * them together. Waits before a check make sure that the intended view is the one examined.
 */
import type { Locator, Page } from 'playwright-core'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { accessibilityFaults } from './support/accessibility.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { recordSoundOnly } from './support/record-sound-only.ts'
import { eventually, newHome, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))

let app: RunningApp
let page: Page
let faults: string[]

async function start(home: string, environment = {}): Promise<void> {
  // The test's own environment comes last, so its values win over the shared ones.
  app = new RunningApp({ home, environment: { ...addressesOf(backend), ...sound.environment, ...environment } })
  // Registered before the page is awaited, so the app is quit even if its window does not appear
  // or the test fails.
  onTestFinished(async () => {
    await app.quit()
  })
  page = await app.mainPage()
  faults = []
}

/**
 * Looks at the page variable on each call, because start replaces it. The exact flag matters for
 * strings; Playwright ignores it for patterns.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
const check = async (view: string) => faults.push(...(await accessibilityFaults(page, view)))

/** Checks what a button opens, and closes it again. */
async function checkBehind(name: string): Promise<void> {
  // A locator is looked up again at each use, so it can be made before the layer exists. The last
  // match is taken in case several layers are open.
  const layer = page.locator('[role=dialog], [role=alertdialog], [role=menu], [role=listbox]').last()
  await button(name).click()
  await layer.waitFor()
  await check(name)
  await page.keyboard.press('Escape')
  // Without this wait, the next check could still meet the closing layer.
  await layer.waitFor({ state: 'hidden' })
}

it('signs in without a barrier', async () => {
  await start(newHome())
  await button('Sign in via browser').waitFor()
  await check('Sign-in')
  expect(faults).toEqual([])
})

it('has no barrier at home, in a meeting and in the chat', async () => {
  await start(signedInHome(backend))
  await openHomePage(page)
  await button('Start now').waitFor()
  await button(/Pipeline review/).waitFor()
  await check('Home')
  await checkBehind('Open account menu')
  await checkBehind('Filters')
  await page.keyboard.press('Control+k')
  await page.getByRole('option').first().waitFor()
  await check('Search')
  await page.keyboard.press('Escape')

  await page
    .getByRole('region', { name: 'Past meetings' })
    .getByRole('button', { name: /Pellworth/ })
    .first()
    .click()
  await page.locator('.ProseMirror:visible').getByRole('heading').first().waitFor()
  await check('Summary')
  await checkBehind('Open meeting details')
  await checkBehind('More meeting actions')
  await checkBehind('Team accessible. Change meeting access')

  await openMeeting(page, planMeeting(backend, 'Next steps', 24 * 60))
  await page.getByRole('heading', { name: 'Next steps', level: 1 }).waitFor()
  await check('Planned meeting')
  await button('More meeting actions').click()
  await page.getByRole('menuitem', { name: 'Delete meeting' }).click()
  await page.getByRole('alertdialog').waitFor()
  await check('Delete meeting')
  // The question is examined but not confirmed, so the meeting stays.
  await button('Cancel').click()

  await openHomePage(page)
  await button('Start now').click()
  await page.getByRole('dialog', { name: 'Choose what to record' }).getByRole('radio').first().waitFor()
  await check('Source picker')
  await recordSoundOnly(page)
  await page.locator('.ProseMirror:visible').click()
  // The line break begins a new paragraph, and the slash in it opens the commands.
  await page.keyboard.type('Prices\n/')
  await page.getByText('Heading 1').waitFor()
  await check('Note commands')
  // Takes the slash away again. The selection made next is what brings up the toolbar, and End
  // later drops it.
  await page.keyboard.press('Backspace')
  await page.keyboard.press('Shift+ArrowUp')
  await button('Bold').waitFor()
  await check('Note toolbar')
  await page.keyboard.press('End')
  await page.getByText('Live insights', { exact: true }).click()
  // The sentence has to mention the budget: the insight awaited next and the transcript's text
  // further down both depend on it.
  await sound.say('We have a budget of fifty thousand dollars.', 'speakers')
  await button(/Confirmed Budget/).waitFor()
  await check('Live insights')
  await button('Expand recording widget').click()
  await page
    .getByRole('group', { name: 'Transcript' })
    .getByText(/budget/)
    .waitFor()
  await check('Transcript')
  await button('Stop').click()
  await button('Generate notes').waitFor()
  await check('Stopped')

  await openHomePage(page)
  await page.keyboard.press('Control+.')
  // The line break at the end presses Enter, which sends the message.
  await page.keyboard.type('Show the deals.\n')
  await page.locator('[data-role=assistant]').getByText('Tidewell: two warehouses').first().waitFor()
  // The answer's first words show before it is complete, so the check waits until the generating
  // notice has gone.
  await page.getByText('Generating…').waitFor({ state: 'detached' })
  await check('Chat')
  await page.keyboard.type('Move the Tidewell deal to Closed lost.\n')
  await button('Approve').waitFor()
  await check('Approval')
  await button('Reject').click()
  await button('Expand').click()
  // Home's heading disappearing is the sign that the chat now fills the page.
  await page.getByRole('heading', { name: 'Upcoming' }).waitFor({ state: 'detached' })
  await check('Chat page')
  expect(faults).toEqual([])
})

it.each(['win32', 'darwin'])('has no barrier in the first-run questions and the settings (%s)', async (edition) => {
  // Named like the environment variable, so that the shorthand below passes it under that name. It
  // is JSON text, as environment values are strings.
  const KIROA_PERMISSIONS = '{"microphone":"not-determined","screenRecording":"not-determined","screenCapture":"not-determined"}'
  await start(signedInHome(backend), { KIROA_HOST_PLATFORM: edition, KIROA_PERMISSIONS })
  await button('Continue').waitFor()
  await check(`First run ${edition}`)
  await openHomePage(page)
  // Changes the address within the loaded page; void keeps the assignment's value from being
  // returned.
  await page.evaluate(() => void (location.hash = '/settings/general'))
  await page.getByRole('heading', { name: 'General', level: 1 }).waitFor()
  // The links are counted once, before the first click, so they have to stay in place as the
  // settings change. Each link's text must equal the heading of the page it opens.
  for (const link of await page.locator('a[href*="/settings/"]').all()) {
    const name = await link.innerText()
    await link.click()
    await page.getByRole('heading', { name, level: 1 }).waitFor()
    await check(`Settings ${name} ${edition}`)
  }
  expect(faults).toEqual([])
})

it('lets a meeting be recorded, summarised and found again by the keyboard alone', async () => {
  const note = () => page.getByRole('textbox', { name: 'Note', exact: true })
  async function reach(control: Locator, key = 'Tab'): Promise<void> {
    await control.waitFor()
    // Presses the key until the control has the focus. A key press resolves to undefined, which
    // counts as not there yet, so the loop looks again after each one.
    await eventually(async () => {
      if (await control.evaluate((element) => element === document.activeElement)) return true
      // The note keeps Tab until then.
      if (await note().and(page.locator(':focus')).count()) await page.keyboard.press('Escape')
      return page.keyboard.press(key)
    })
  }
  async function press(name: string, key?: string): Promise<void> {
    await reach(button(name), key)
    await page.keyboard.press('Enter')
  }
  await start(signedInHome(backend, 1))
  await openHomePage(page)

  await press('New note')
  // The new note must have the focus by itself, as the test types without moving to it.
  await note().and(page.locator(':focus')).waitFor()
  await page.keyboard.type('They plan on paper')
  await page.getByRole('dialog', { name: 'Choose what to record' }).waitFor()
  await press('Cancel')
  await press('Expand recording widget')
  // Speaking waits until the system's sound is reported as flowing, since words said earlier could
  // be missed. While there is no audio capture yet, the value is undefined and the question is
  // asked again.
  await eventually(() =>
    page.evaluate(async () => (await window.desktopBridge.recording.getDiagnostics()).audioCapture?.systemAudio.flowing)
  )
  await sound.say('I will send you the contract on Monday morning.', 'room')
  await page
    .getByRole('group', { name: 'Transcript' })
    .getByText(/send you/)
    .waitFor()
  await press('Stop')
  await press('Generate notes')
  // Attached is enough here: text meant for screen readers need not be visible.
  await page.locator('[aria-live=polite] > p').getByText('The summary is ready').waitFor({ state: 'attached' })
  await note().getByRole('heading').first().waitFor()
  // Kept without its query, to show at the end that the first past meeting is the one just
  // recorded.
  const address = page.url().split('?')[0]!

  // Goes backwards through the controls, from the note towards the button.
  await press('Back to home', 'Shift+Tab')
  await page.getByRole('heading', { name: 'Upcoming' }).waitFor()
  await reach(page.getByRole('region', { name: 'Past meetings' }).getByRole('listitem').first().getByRole('button').first())
  await page.keyboard.press('Enter')
  await press('Notes')
  await note().getByText('They plan on paper').waitFor()
  expect(page.url()).toContain(address)
})
