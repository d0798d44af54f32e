/*
 * Runs the app twice, first with the small first data and then with 5000 added past meetings, and
 * prints both sets of figures side by side. Each run goes through measure: it scrolls to the end
 * of the past meetings, times openings and returns to home, counts list requests and reads memory.
 * The helpers drive one shared page and count on the state the step before left, so their order is
 * part of the measurement.
 */
import { rmSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { startBackend, type Backend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { openMeeting } from '../e2e/support/planned-meeting.ts'
import { eventually, RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { heldByPage } from './support/held-memory.ts'
import { fillMeeting, givePastMeetings, pastMeetingsOf } from './support/past-meetings.ts'
import { dataMegabytes, processesOf } from './support/process-usage.ts'

// The app with a year's data beside the small first data: coming back to the end of the past meetings, scrolling there, and what is
// left in memory of meetings that were opened and closed.

const PAST_MEETINGS = 5000
const LONG_MEETINGS = 300
/** Every tenth of the long meetings has as many, the others fewer. */
const NOTE_KILOBYTES = 200
const OPENED_MEETINGS = 50
/** At a meeting, and at the list before the next one is opened. */
const LOOK_MS = 500
const GLANCE_MS = 250
const SCREENS = 30
const ROWS = 'li[data-testid^=meeting-row-]'
const HOME = '[data-scroll-restoration-id=meetings-home]'

async function scrollToEnd(page: Page, lastId: string): Promise<void> {
  const last = page.getByTestId(`meeting-row-${lastId}`)
  // The list can grow while it is being scrolled, so one jump to the bottom may not be enough.
  // Each try jumps to the bottom as it is then, until the last meeting's row exists in the page.
  await eventually(async () => {
    await page.locator(HOME).evaluate((home) => home.scrollTo(0, home.scrollHeight))
    return (await last.count()) > 0
  }, 5 * 60_000)
}

/** How long the page's thread works for each screen that is scrolled by. */
async function workToScroll(page: Page): Promise<number> {
  const devTools = await page.context().newCDPSession(page)
  // Thread ticks count the time the thread really ran, so waiting between the scroll steps does
  // not add to the figure.
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const workedMs = async () =>
    (await devTools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  // TaskDuration is a running total in seconds, hence the factor 1000 and the difference between
  // two readings.
  const start = await workedMs()
  for (let screen = 0; screen < SCREENS; screen++) {
    // With 30 screens, steps 0 to 14 go up and 15 to 29 go down, so the page finishes about where
    // it began.
    await page.locator(HOME).evaluate((home, direction) => home.scrollBy(0, direction * home.clientHeight), screen < SCREENS / 2 ? -1 : 1)
    await page.waitForTimeout(50)
  }
  return ((await workedMs()) - start) / SCREENS
}

async function timeToOpen(page: Page, id: string): Promise<number> {
  const start = performance.now()
  await openMeeting(page, id)
  await page.getByRole('heading', { level: 1 }).waitFor()
  return performance.now() - start
}

async function backToHome(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Back to home' }).click()
  await page.locator(ROWS).first().waitFor()
  await page.waitForTimeout(GLANCE_MS)
}

const listRequests = ({ received }: Backend) => received.requests.filter((path) => path.endsWith('_list_grouped')).length

async function measure(backend: Backend): Promise<Record<string, string>> {
  const ids = pastMeetingsOf(backend).map(({ id }) => id)
  const app = new RunningApp({ home: signedInHome(backend), environment: addressesOf(backend) })
  const page = await app.mainPage()
  await openHomePage(page)
  await page.locator(ROWS).first().waitFor()
  await scrollToEnd(page, ids.at(-1)!)
  const scrolling = await workToScroll(page)
  const rows = await page.locator(ROWS).count()

  const rested = await timeToOpen(page, ids.at(-1)!)
  await page.waitForTimeout(LOOK_MS)
  // Emptied in place, so that the counts below leave out what was requested while scrolling and at
  // the first meeting.
  backend.received.requests.length = 0
  await backToHome(page)
  const next = await timeToOpen(page, ids.at(-2)!)
  // Taken once the next meeting is shown. Requests that come in during the following LOOK_MS are
  // counted apart, as those after home was left.
  const requestsBefore = listRequests(backend)
  await page.waitForTimeout(LOOK_MS)
  const requestsAfter = listRequests(backend) - requestsBefore

  for (let index = 0; index < OPENED_MEETINGS; index++) {
    // The remainder starts over when there are fewer meetings than openings: with 20 of them,
    // opening 20 takes the first again.
    await timeToOpen(page, ids[index % ids.length]!)
    await page.waitForTimeout(LOOK_MS)
    await backToHome(page)
  }
  // Memory has to be read while the app still runs. The process with the most data is taken for
  // the page's.
  const renderer = Math.max(...processesOf(app.pid).map(dataMegabytes))
  const held = await heldByPage(page)
  await app.quit()
  await backend.close()
  rmSync(app.home, { recursive: true })
  return {
    'Scrolling at the end of the past meetings': `${scrolling.toFixed(1)} ms of work a screen, ${rows} rows in the page`,
    'A meeting opened there': `shown after ${rested.toFixed()} ms; just after a return to home ${next.toFixed()} ms`,
    'Requests for the list': `${requestsBefore} before home was left again, ${requestsAfter} after it`,
    [`After ${OPENED_MEETINGS} opened meetings`]: `the page's process has ${renderer.toFixed()} MB of data; held after a collection: ${held}`
  }
}

const small = await measure(await startBackend())
const backend = await startBackend()
const added = givePastMeetings(backend, PAST_MEETINGS)
// Indexes 0, 10, 20 and so on get 200, the others 20: of 300 meetings, 30 are long and 270
// shorter.
for (const [index, id] of added.slice(0, LONG_MEETINGS).entries())
  fillMeeting(backend, id, index % 10 === 0 ? NOTE_KILOBYTES : NOTE_KILOBYTES / 10)
const year = await measure(backend)
// Both runs return the same labels, which is what lets a label of one look up the figures of the
// other.
for (const [what, figures] of Object.entries(year)) console.log(`${what}\n  after a year:    ${figures}\n  with first data: ${small[what]}`)
