/*
 * Writes 2000 conversations and a contact for each, pages through the whole list in the app, and
 * then types into its search while the page times itself. The messages file is filled and closed
 * before the app starts with its path. The clock runs inside the page, so the round trips of the
 * test driver are not in the numbers.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { MessagesFile } from '#native/messages/test-support/messages-file.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { median } from './support/median.ts'

// The settings' list of text conversations, loaded to its end: how long the page works on a key in its search.

const CHATS = 2000
/**
 * Eight letters and eight deletions leave the field empty again, so the keys can be repeated.
 * Three rounds give 48 times.
 */
const KEYS = [...'buyer 19'.split(''), ...Array<string>(8).fill('Backspace')]

const backend = await startBackend()
const home = signedInHome(backend)
const database = join(home, 'chat.db')
const file = new MessagesFile(database)
const contacts = backend.records.of('contact')
const sample = contacts.all()[0]!
file.inOneGo(() => {
  for (let index = 0; index < CHATS; index++) {
    // The same number goes into the message and the contact, and differs for each index.
    const handle = `+1303555${1000 + index}`
    file.addMessage(handle, 'Hello', { at: new Date(Date.now() - index * 60_000) })
    contacts.put({ ...sample, id: crypto.randomUUID(), display_name: `Buyer ${index}`, phone_numbers: [handle] })
  }
})
file.close()

const app = new RunningApp({ home, environment: { ...addressesOf(backend), KIROA_HOST_PLATFORM: 'darwin', KIROA_MESSAGES_DB: database } })
const page = await app.mainPage()
await openHomePage(page)
await page.getByRole('link', { name: 'Set up iMessage' }).click()
for (const name of ['Start setup', 'Start syncing', 'Show conversations']) await page.getByRole('button', { name }).click()

const search = page.getByRole('searchbox', { name: 'Search conversations' })
// Searching for the last name of the latest hundred, such as Buyer 99 and then Buyer 199, shows
// that those have arrived before more are asked for. The last round, at 1900, loads the rest.
for (let listed = 100; listed < CHATS; listed += 100) {
  await search.fill(`Buyer ${listed - 1}`)
  await page.getByText(`Buyer ${listed - 1}`, { exact: true }).waitFor()
  await page.getByText('Load more').click()
}
await search.fill('')
await page.getByText('Load more').waitFor({ state: 'detached' })
await page.waitForTimeout(3000)

// The capturing listener on the window starts the clock before the page's own handlers. The other
// one queues its end as a microtask, behind those that earlier handlers queued, and reading
// offsetHeight forces the layout into the measured time.
await page.evaluate(`{
  window.times = []
  addEventListener('input', () => (window.start = performance.now()), true)
  addEventListener('input', () => queueMicrotask(() => (document.body.offsetHeight, times.push(performance.now() - start))))
}`)
for (const key of [...KEYS, ...KEYS, ...KEYS]) await search.press(key, { delay: 100 })
const times = await page.evaluate<number[]>('times')
console.log(
  `Search of ${CHATS} conversations, a key: ${median(times).toFixed(0)} ms (aim: under 16 ms), the slowest ${Math.max(...times).toFixed(0)} ms`
)

await app.quit()
await backend.close()
rmSync(home, { recursive: true })
