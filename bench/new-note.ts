import { rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { eventually, RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { median } from './support/median.ts'

// From the press of "New note" to the first key on the screen, for somebody who types at once and whose backend takes two seconds
// for every answer: the first time after the app's start, and later.

const STARTS = 3
const LATER_NOTES = 2
const LATENCY_MS = 2_000
/** What a person needs to find the button. */
const LOOKING_MS = 1_500
/** Keys without any pause would keep the page from drawing. */
const KEY_PAUSE_MS = 10
const PATIENCE_MS = 20_000

/** Runs in the page: the time from the next press to the frame that shows a letter in a note. In a list, so that setting it does not wait for it. */
const STOPWATCH = `[new Promise((resolve) => addEventListener('pointerdown', ({ timeStamp }) => {
  const look = () => document.querySelector('.ProseMirror')?.textContent
    ? setTimeout(() => resolve(performance.now() - timeStamp))
    : requestAnimationFrame(look)
  requestAnimationFrame(look)
}, { once: true, capture: true }))]`

async function timeNewNote(page: Page): Promise<{ time: number; lostKeys: number }> {
  const button = page.getByRole('button', { name: 'New note' })
  await button.hover()
  const stopwatch = await page.evaluateHandle<[Promise<number>]>(STOPWATCH)
  let hasStopped = false
  const timing = stopwatch.evaluate(([time]) => time).finally(() => (hasStopped = true))
  await page.mouse.down()
  await page.mouse.up()
  let typedKeys = 0
  for (const end = Date.now() + PATIENCE_MS; !hasStopped; await wait(KEY_PAUSE_MS)) {
    await page.keyboard.press('x')
    typedKeys++
    if (Date.now() > end) throw new Error('No key reached the new note.')
  }
  return { time: await timing, lostKeys: typedKeys - (await page.locator('.ProseMirror').innerText()).trim().length }
}

const sound = await VirtualSound.start()
const times = { first: [] as number[], later: [] as number[] }
let lostKeys = 0
for (let start = 0; start < STARTS; start++) {
  const backend = await startBackend()
  const app = new RunningApp({
    home: signedInHome(backend),
    environment: { ...sound.environment, ...addressesOf(backend) }
  })
  const page = await app.mainPage()
  for (let note = 0; note <= LATER_NOTES; note++) {
    await openHomePage(page)
    await wait(LOOKING_MS)
    backend.latency.ms = LATENCY_MS
    const typing = await timeNewNote(page)
    times[note === 0 ? 'first' : 'later'].push(typing.time)
    lostKeys += typing.lostKeys
    backend.latency.ms = 0
    // The next note would have to wait for the end of this one's recording.
    await page.getByRole('button', { name: 'Stop', exact: true }).click()
    await eventually(() => !backend.records.of('local_session').find(({ status }) => status === 'RECORDING'))
  }
  await app.quit()
  await backend.close()
  rmSync(app.home, { recursive: true })
}
await sound.stop()

console.log(`"New note" to the first key on the screen, the first time: ${median(times.first).toFixed()} ms (aim: 400)`)
console.log(`"New note" to the first key on the screen, later: ${median(times.later).toFixed()} ms (aim: 100)`)
console.log(`Keys lost in ${STARTS * (1 + LATER_NOTES)} notes: ${lostKeys} (aim: 0)`)
