import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { startBackend } from '../backend/start-backend.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { median } from './support/median.ts'

// How quickly the main window's page starts, for somebody who is signed in: the times count from the moment its script has
// arrived. And how much script it needs before the first page shows.

const ROUNDS = 15

const backend = await startBackend()
const app = new RunningApp({ home: signedInHome(backend), environment: { KIROA_WEBAPP_URL: backend.origin } })
const page = await app.mainPage()
await openHomePage(page)
await page.addInitScript(markFirstPage)
// The first rounds fill the browser's cache of compiled script, as the first start of the app does.
for (let round = 0; round < 3; round++) await load(page)

const times = { ready: [] as number[], shown: [] as number[] }
for (let round = 0; round < ROUNDS; round++) {
  const { ready, shown } = await load(page)
  times.ready.push(ready)
  times.shown.push(shown)
}
console.log(
  `Main window's page: ready after ${median(times.ready).toFixed()} ms, first page shown after ${median(times.shown).toFixed()} ms`
)
console.log(`Script before the first page: ${((await scriptSize(page)) / 1000).toFixed(0)} KB compressed`)

await app.quit()
await backend.close()

/** Runs in the page before its own script. */
function markFirstPage(): void {
  new MutationObserver((_, observer) => {
    if (!document.querySelector('main')) return
    observer.disconnect()
    requestAnimationFrame(() => performance.mark('first-page'))
  }).observe(document, { childList: true, subtree: true })
}

/** Opens the page anew, as at the app's start. */
async function load(page: Page): Promise<{ ready: number; shown: number }> {
  await page.reload()
  await page.waitForFunction(() => performance.getEntriesByName('first-page').length > 0)
  return await page.evaluate(() => {
    const script = performance.getEntriesByType('resource').find(({ name }) => name.endsWith('.js')) as PerformanceResourceTiming
    const since = (mark: string) => performance.getEntriesByName(mark)[0]!.startTime - script.responseEnd
    return { ready: since('app-ready'), shown: since('first-page') }
  })
}

/** The compressed size of all script that the page had asked for when it first showed something. */
async function scriptSize(page: Page): Promise<number> {
  const addresses = await page.evaluate(() => {
    const shown = performance.getEntriesByName('first-page')[0]!.startTime
    const requests = performance.getEntriesByType('resource').filter(({ startTime }) => startTime < shown)
    return requests.map(({ name }) => name).filter((name) => name.endsWith('.js'))
  })
  return addresses.reduce((sum, address) => sum + gzipSync(readFileSync(`dist/pages${new URL(address).pathname}`)).length, 0)
}
