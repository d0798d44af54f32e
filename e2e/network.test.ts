import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
afterAll(() => backend.close())

// Some of a browser's errands begin only after minutes: KIROA_WATCH_SECONDS=300 waits for those too.
const WATCH_MS = Number(process.env.KIROA_WATCH_SECONDS ?? 5) * 1000

it('speaks to no host but the configured one, also while the user types', async () => {
  const home = signedInHome(backend)
  const log = join(home, 'network.json')
  const app = new RunningApp({
    home,
    environment: { KIROA_WEBAPP_URL: backend.origin, KIROA_BROWSER_SWITCHES: `--remote-debugging-port=0 --log-net-log=${log}` }
  })
  const page = await app.mainPage()
  await openHomePage(page)
  const fields = ['name', 'email', 'address', 'password'].map((name) => `<input name="${name}" type="${name}">`).join('')
  const form = `<form id="typed" style="position: fixed; top: 0; z-index: 9999">${fields}<textarea></textarea></form><a href="https://example.com">x</a>`
  await page.evaluate((html) => document.body.insertAdjacentHTML('beforeend', html), form)
  for (const field of await page.locator('#typed > *').all()) await field.pressSequentially('Helo wrld ')
  await page.waitForTimeout(WATCH_MS)
  // The main process answers for these: the main window's, and that of the floating windows, which are made ready after a while.
  const appHosts = ['kiroa.app.internal', 'kiroa-auxiliary.app.internal']
  expect(await app.quit()).toBe(0)

  // The first line holds the log's own tables.
  const events = readFileSync(log, 'utf8')
    .split('\n')
    .filter((line) => line.startsWith('{"params"'))
  const addresses = events.flatMap((event) => event.match(/(?<="(?:url|host)":")[^"?]+/g) ?? [])
  const hosts = addresses.map((address) => new URL(address.includes('://') ? address : `http://${address}`).hostname)
  expect(hosts).toContain('localhost')
  expect([...new Set(addresses.filter((_, index) => !['localhost', '127.0.0.1', ...appHosts].includes(hosts[index]!)))]).toEqual([])
})
