/*
 * Walks through the app as somebody would who has never used it: start with npm, sign in through
 * the browser, record a meeting, type notes, read the summary, find the meeting again and log out.
 * Everything lives in a new home, including the data of the backend, which gets a port that was
 * free a moment before. The steps form one chain, in which the title and the notes from the
 * recording are looked for again later.
 */
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Locator } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { DefaultBrowser } from './support/default-browser.ts'
import { passVideoQuestion } from './support/open-home-page.ts'
import { recordSoundOnly } from './support/record-sound-only.ts'
import { eventually, newHome, RunningApp } from './support/running-app.ts'
import { reads } from './support/spoken-text.ts'

/**
 * The constant type keeps each place a literal, which `say` can check, and not just any string.
 */
const CALL = [
  { place: 'room', text: 'Good morning, how do you plan your shifts today?' },
  { place: 'speakers', text: 'We plan them on paper, and that takes a whole day every week.' },
  { place: 'room', text: 'I will send you the contract on Monday morning.' }
] as const
/**
 * Typed as two lines of one note and looked up line by line near the end.
 */
const NOTES = ['Shifts are planned on paper, a day a week', 'Contract on Monday']
/** With this set to a file, the walk leaves the picture for the README there. */
const PICTURE = process.env.KIROA_WALK_PICTURE

/**
 * Port 0 lets the system choose. The listener is closed before the number is returned, so that the
 * app can bind it. `close()` hands back the server and its event comes later, so waiting for it in
 * the same expression does not miss it.
 */
async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  await once(server.close(), 'close')
  return port
}

/**
 * Compares line by line, because a spoken sentence is only one line among all the text of the
 * area. The text is read anew at each attempt.
 */
async function shows(area: Locator, spoken: string): Promise<void> {
  await eventually(async () => (await area.innerText()).split('\n').some((line) => reads(line, spoken)))
}

it('leads a new user from `npm start` to a recorded meeting with notes and a summary, and out again', async () => {
  const [home, port, sound] = [newHome(), await freePort(), await VirtualSound.start()]
  const browser = new DefaultBrowser(home, `http://localhost:${port}`)
  const backend = { KIROA_BACKEND_PORT: String(port), KIROA_BACKEND_DATA: join(home, 'backend') }
  const app = new RunningApp({
    home,
    withNpm: true,
    environment: { ...sound.environment, ...backend, npm_config_update_notifier: 'false' }
  })
  onTestFinished(async () => {
    await app.quit()
    await sound.stop()
  })
  await expect.poll(() => app.output).toContain('Kiroa is starting')
  const page = await app.mainPage()
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const note = page.locator('.ProseMirror:visible')

  // Signs in.
  await button('Sign in via browser').click()
  // The browser is closed even if signing in fails, since the cleanup above does not know about
  // it.
  try {
    await (await browser.tab(`http://localhost:${port}/desktop-auth`)).getByRole('link', { name: 'Open Kiroa' }).click()
    await passVideoQuestion(page)
  } finally {
    await browser.close()
  }

  // Records the meeting that is on, without video, and takes notes.
  await button('Start now').first().click()
  await recordSoundOnly(page)
  await button('Stop').waitFor()
  // Kept to find the meeting again in the list and in the search.
  const title = await page.getByRole('heading', { level: 1 }).innerText()
  await note.click()
  await page.keyboard.type(NOTES.join('\n'))
  await button('Expand recording widget').click()
  // Each sentence has to be on the page before the next is spoken, so a failure points at the
  // sentence that was lost.
  for (const { text, place } of CALL) {
    await sound.say(text, place)
    await shows(page.locator('body'), text)
  }
  // What is still being made out stands in italics.
  await page.locator('.italic').last().waitFor({ state: 'detached' })
  if (PICTURE) await page.screenshot({ path: PICTURE })

  // Ends it, and reads the summary.
  await button('Stop').click()
  await button('Generate notes').click()
  await note.getByRole('heading').first().waitFor()
  // The words come from the last sentence of the call, so the summary must draw on what was said
  // and not just on the typed notes.
  expect(await note.innerText()).toMatch(/will send you/i)

  // Finds it among the past meetings, and by search.
  await button('Back to home').click()
  await page.getByRole('region', { name: 'Past meetings' }).getByRole('button', { name: title }).waitFor()
  await page.keyboard.press('Control+k')
  await page.getByRole('option').first().waitFor()
  // The last twelve characters are enough to search for, so the search has to match inside a title
  // and not only at its start.
  await page.keyboard.type(title.slice(-12))
  // Enter opens whatever is selected, so the right meeting must be selected before the key is
  // pressed.
  await page.getByRole('group', { name: 'Meetings', exact: true }).getByRole('option', { name: title, selected: true }).waitFor()
  await page.keyboard.press('Enter')
  await note.getByRole('heading').first().waitFor()
  await button('Notes').click()
  // The typed lines must still be there beside the summary, each on its own.
  for (const line of NOTES) await note.getByText(line).waitFor()

  // Signs out.
  await button('Back to home').click()
  await button('Open account menu').click()
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  await button('Sign in via browser').waitFor()
  expect(app.log).not.toContain(' ERROR ')
})
