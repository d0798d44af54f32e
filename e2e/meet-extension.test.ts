/*
 * Checks that speakers get the names shown in a Meet page, which the extension reads in a real
 * Chromium and hands to the app. The page is a small imitation with three tiles, and marking a
 * tile stands for that person speaking. The order matters: the browser profile exists before the
 * app starts, and the extension is connected before the recording begins.
 */
import { mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { MEET_URL } from '#main/speakers/test-support/meeting-trees.ts'
import { findBrowserProgram } from '#native/shell/browser-program.ts'
import { FarSideCall } from './support/far-side-call.ts'
import { eventually } from './support/running-app.ts'

const call = await FarSideCall.prepare()
afterAll(() => call.end())

/**
 * The empty element with the id is the one whose class `mark` switches. Extra markup goes in at
 * the end, which gives the user's own tile its effects button.
 */
const tile = (id: string, name: string, more = '') =>
  `<div class="dkjMxf"><i aria-hidden="true">mic</i><div id="${id}"></div><span>${name}</span>${more}</div>`
/**
 * Shrinking moves the whole `main` into the other window. `mark` searches from the element it
 * holds and not from the document, so it still finds the tiles there.
 */
const MEET_PAGE = `<!doctype html><meta charset="utf-8"><title>Meet - abc-defg-hij</title><button id="shrink">Picture in picture</button>
  <main>${tile('me', 'D. W.', '<button aria-label="Backgrounds and effects"></button>')}${tile('ana', 'Ana Pérez')}${tile('bo', 'Bo Lee')}</main>
  <script>
    const tiles = document.querySelector('main')
    window.mark = (id) => tiles.querySelectorAll('[id]').forEach((bars) => bars.classList.toggle('kssMZb', bars.id === id))
    shrink.onclick = async () => (await documentPictureInPicture.requestWindow()).document.body.append(tiles)
  </script>`

const mark = (meet: Page, id: string) => meet.evaluate(`mark('${id}')`)
const isConnected = async () =>
  (await call.page.evaluate(() => window.desktopBridge.settings.getSpeakerIdentificationStatus())).extensionConnected

it('saves the names that the extension reads in a Meet page, through the browser’s host program', async () => {
  // The app leaves its manifest with the browsers that it finds beside its own data.
  const config = join(call.home, 'config')
  const profile = join(config, 'Chromium')
  // Not recursive, so the config directory must already be there when this runs.
  mkdirSync(profile)
  await call.startApp()
  expect(await isConnected()).toBe(false)

  // Playwright switches extensions off by default, so that argument has to be dropped for the
  // loaded one to run. The extension must have been built into `dist/extension` beforehand.
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: findBrowserProgram(),
    headless: false,
    ignoreDefaultArgs: ['--disable-extensions'],
    args: [`--load-extension=${resolve('dist/extension')}`],
    env: { ...process.env, XDG_CONFIG_HOME: config }
  })
  onTestFinished(() => browser.close())
  await eventually(isConnected)
  await call.record()
  // The address is answered from the constant above, so no request for it goes out to the real
  // service.
  await browser.route(MEET_URL, (route) => route.fulfill({ contentType: 'text/html', body: MEET_PAGE }))
  const meet = await browser.newPage()
  await meet.goto(MEET_URL)

  await mark(meet, 'ana')
  expect(await call.speakerOf('We would like to see the price.', 'rms')).toBe('Ana Pérez')
  await meet.click('#shrink')
  await meet.locator('main').waitFor({ state: 'detached' })
  await mark(meet, 'bo')
  expect(await call.speakerOf('Security is very important to all of us.', 'kal16')).toBe('Bo Lee')
  await mark(meet, 'me')
  // The first may still touch the end of the turn before.
  await call.speakerOf('We have twenty people.', 'rms')
  // Now only the user's own tile is marked while the far side speaks, so there is no name to give
  // and the speaker is told by number.
  expect(await call.speakerOf('That is a very good question.', 'rms')).toBe('Speaker 2')

  await browser.close()
  await eventually(async () => !(await isConnected()))
  // Neither the names nor the meeting code from the page's title may appear there.
  expect(await call.everythingTold()).not.toMatch(/Pérez|Bo Lee|abc-defg-hij/i)
})
