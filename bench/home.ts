import { rmSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { median } from './support/median.ts'
import { givePastMeetings } from './support/past-meetings.ts'

// How soon the home page shows its first rows, with few and with many past meetings.

const ROUNDS = 15

/** Runs in the page: settles with the page's time at the first frame that shows a past meeting. */
const FIRST_ROW = `new Promise((resolve) => {
  const look = () => document.querySelector('li[data-testid^=meeting-row-]')
    ? setTimeout(() => resolve(performance.now()))
    : requestAnimationFrame(look)
  requestAnimationFrame(look)
})`

async function timeFirstRows(page: Page): Promise<number> {
  await page.bringToFront()
  await page.reload()
  const time = await page.evaluate<number>('window.firstRows')
  await page.waitForTimeout(300)
  return time
}

async function startWith(count: number) {
  const backend = await startBackend()
  givePastMeetings(backend, count)
  const environment = addressesOf(backend)
  const app = new RunningApp({ home: signedInHome(backend), environment })
  const page = await app.mainPage()
  await openHomePage(page)
  await page.addInitScript(`window.firstRows = ${FIRST_ROW}`)
  return { backend, app, page, firstRows: [] as number[] }
}

const runs = [await startWith(20), await startWith(1000)] as const
// In turns, so that whatever else the machine does weighs on both.
for (let round = 0; round < ROUNDS; round++) for (const { page, firstRows } of runs) firstRows.push(await timeFirstRows(page))
const [few, many] = runs.map(({ firstRows }) => Math.round(median(firstRows))) as [number, number]
console.log(`Home, first rows: ${few} ms with 20 past meetings, ${many} ms with 1,000: ${(many / few).toFixed(2)} times (aim: 1.2)`)
for (const { app, backend } of runs) {
  await app.quit()
  await backend.close()
  rmSync(app.home, { recursive: true })
}
