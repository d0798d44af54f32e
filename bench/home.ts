import { rmSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { addMeeting } from '../backend/meetings/new-meeting.ts'
import { startBackend, type Backend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { median } from './support/median.ts'

// The home page with few and with many past meetings: how soon its first rows show, and what it costs to come back to it from a
// meeting after scrolling to the end.

const ROUNDS = 15
const ROWS = 'li[data-testid^=meeting-row-]'

/** Runs in the page: settles with the page's time at the first frame that shows such a row. */
const rowShown = (selector: string) => `new Promise((resolve) => {
  const look = () => document.querySelector('${selector}')
    ? setTimeout(() => resolve(performance.now()))
    : requestAnimationFrame(look)
  requestAnimationFrame(look)
})`

/** Leaves the first user so many recorded meetings, four a day. */
function givePastMeetings({ records }: Backend, count: number): void {
  const meetings = records.of('meeting')
  const userId = records.of('user').all()[0]!.id
  const recorded = meetings.all().filter(({ is_recorded, invitee_user_id_list }) => is_recorded && invitee_user_id_list.includes(userId))
  for (let index = recorded.length; index < count; index++) {
    const starts_at = new Date(Date.now() - (index + 1) * 6 * 60 * 60_000).toISOString()
    const times = { starts_at, started_at: starts_at, ended_at: starts_at }
    addMeeting(records, userId, { ...recorded[index % recorded.length]!, ...times, id: crypto.randomUUID(), title: `Call ${index + 1}` })
  }
}

async function timeFirstRows(page: Page): Promise<number> {
  await page.bringToFront()
  await page.reload()
  const time = await page.evaluate<number>('window.firstRows')
  await page.waitForTimeout(300)
  return time
}

async function timeReturn(page: Page, { received }: Backend) {
  const selector = `li[data-testid=${await page.locator(ROWS).last().getAttribute('data-testid')}]`
  const lastRow = page.locator(selector)
  await lastRow.getByRole('button').first().click()
  await page.getByRole('heading', { level: 1 }).waitFor()
  await page.waitForTimeout(500)
  received.requests.length = 0
  const back = `document.querySelector('[aria-label="Back to home"]').click()`
  const time = await page.evaluate<number>(`{ const start = performance.now(); ${back}; ${rowShown(selector)}.then((end) => end - start) }`)
  await page.waitForTimeout(1000)
  await page.locator('[data-testid=refresh-meetings-button]:enabled').waitFor()
  const isInPlace = await lastRow.evaluate((row) => row.getBoundingClientRect().top < innerHeight)
  if (!isInPlace) throw new Error('The list is no longer where it was left')
  return { time, requests: [...received.requests] }
}

async function startWith(count: number) {
  const backend = await startBackend()
  givePastMeetings(backend, count)
  const environment = addressesOf(backend)
  const app = new RunningApp({ home: signedInHome(backend), environment })
  const page = await app.mainPage()
  await openHomePage(page)
  await page.addInitScript(`window.firstRows = ${rowShown(ROWS)}`)
  return { count, backend, app, page, firstRows: [] as number[] }
}

async function finish({ count, backend, app, page, firstRows }: Awaited<ReturnType<typeof startWith>>) {
  await page.bringToFront()
  const list = page.locator('[data-scroll-restoration-id=meetings-home]')
  while ((await page.locator(ROWS).count()) < count) {
    await list.evaluate((element) => element.scrollBy(0, element.clientHeight))
    await page.waitForTimeout(50)
  }
  await list.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  const returns = []
  for (let round = 0; round < 3; round++) returns.push(await timeReturn(page, backend))

  await app.quit()
  await backend.close()
  rmSync(app.home, { recursive: true })
  return {
    firstRows: Math.round(median(firstRows)),
    back: Math.round(median(returns.map(({ time }) => time))),
    requests: returns[0]!.requests
  }
}

const runs = [await startWith(20), await startWith(1000)] as const
// In turns, so that whatever else the machine does weighs on both.
for (let round = 0; round < ROUNDS; round++) for (const { page, firstRows } of runs) firstRows.push(await timeFirstRows(page))
const [few, many] = [await finish(runs[0]), await finish(runs[1])]
const ratio = (many.firstRows / few.firstRows).toFixed(2)
console.log(`Home, first rows: ${few.firstRows} ms with 20 past meetings, ${many.firstRows} ms with 1,000: ${ratio} times (aim: 1.2)`)
const pages = many.requests.filter((path) => path.endsWith('_list_grouped')).length
console.log(`Home, back at the end of 1,000 rows: shown after ${many.back} ms (20 rows: ${few.back} ms)`)
console.log(`  with ${many.requests.length} requests (20 rows: ${few.requests.length}), ${pages} of them for pages of the list`)
