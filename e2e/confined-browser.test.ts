/*
 * Starts the app three times on one home folder, with the ordinary browser, a confined one and the
 * ordinary one again, and checks that the unsent question in the composer comes along each time.
 * Every run quits before the next begins, since they share what is kept in that folder. Between
 * the last two runs the browser's own history file is altered, so that it looks newer than the
 * browser that opens it.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { canConfine, confinedBrowser } from './support/confined-browser.ts'
import { windowTitles } from './support/desktop.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, profileInSight, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
afterAll(() => backend.close())

it.runIf(canConfine)('finds what was typed when the browser changes to one that sees no hidden folder, and to an older one', async () => {
  const home = signedInHome(backend)
  const start = async (environment: NodeJS.ProcessEnv = {}) => {
    const app = new RunningApp({ home, environment: { KIROA_WEBAPP_URL: backend.origin, ...environment } })
    const page = await app.mainPage()
    await openHomePage(page)
    return { app, page, composer: page.getByRole('textbox', { name: 'Ask Kiroa', exact: true }) }
  }
  const ordinary = await start()
  await ordinary.composer.fill('And who')
  expect(await ordinary.app.quit()).toBe(0)

  const confined = await start({ KIROA_BROWSER: confinedBrowser(home) })
  // The draft may be filled in only after the page is shown, hence the polling.
  await expect.poll(() => confined.composer.inputValue()).toBe('And who')
  await confined.composer.fill('And who is')
  // Another window, for the next notice, has come without harm to this one.
  await confined.app.says('A window is ready for the next notification')
  // The testing library would take the download for itself.
  const browser = await confined.page.context().browser()!.newBrowserCDPSession()
  await browser.send('Browser.setDownloadBehavior', { behavior: 'default' })
  // A `data:` address makes a download that needs no server, and `download` gives the file its
  // name.
  await confined.page.evaluate(() => Object.assign(document.createElement('a'), { href: 'data:,x', download: 'chart.txt' }).click())
  await eventually(() => existsSync(join(home, 'Downloads/chart.txt')))
  expect(await confined.app.quit()).toBe(0)

  // To the next browser, an older one, this file of the last one is from the future.
  const history = new Database(join(profileInSight(home), 'Default/History'))
  // The pattern catches each key in the table that ends in "version". The app has quit by now, so
  // no browser holds the file.
  history.exec(`UPDATE meta SET value = 9999 WHERE key LIKE '%version'`)
  history.close()
  const again = await start()
  // "And who is" was typed in the confined browser; the shorter "And who" would mean that the
  // first run's draft had come back.
  await expect.poll(() => again.composer.inputValue()).toBe('And who is')
  expect(windowTitles()).toEqual(['Kiroa Desktop'])
  expect(await again.app.quit()).toBe(0)
})
