/*
 * Takes a new user through the first run of the app, then starts it again on the same home to see
 * what it remembers. The second run gets the same environment, so any difference must come from
 * what the first one stored. A further test runs the app where no sound server can be reached.
 */
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { passVideoQuestion } from './support/open-home-page.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
afterAll(() => backend.close())

it('leads a new user through the permissions to the home page, and keeps how the app looks', async () => {
  const home = signedInHome(backend)
  const environment = {
    KIROA_WEBAPP_URL: backend.origin,
    KIROA_HOST_PLATFORM: 'darwin',
    KIROA_PERMISSIONS: '{"microphone":"not-determined","screenRecording":"not-determined","screenCapture":"not-determined"}'
  }
  const firstRun = new RunningApp({ home, environment })
  const page = await firstRun.mainPage()
  const proceed = page.getByRole('button', { name: 'Continue' })
  await proceed.waitFor()
  // Nothing has been allowed yet. The button is pressed only after both permissions have been
  // asked for.
  expect(await proceed.isDisabled()).toBe(true)
  // The tests' machine has neither the font of macOS nor that of Windows.
  const loadedFonts = () => page.evaluate(() => [...document.fonts].filter(({ status }) => status === 'loaded').map(({ family }) => family))
  await expect.poll(loadedFonts).toContain('Inter Variable')
  await page.getByRole('button', { name: 'Enable microphone' }).click()
  await page.getByRole('button', { name: 'Enable system audio' }).click()
  // The app's own output tells when the second permission has taken effect; going on earlier would
  // race with it.
  await firstRun.says('Speaker identification flags set (enabled=true')
  await proceed.click()
  await page.getByRole('button', { name: 'Continue without video' }).click()
  await page.getByRole('region', { name: 'Connect iMessage' }).getByRole('button', { name: 'Skip' }).click()
  await page.waitForURL(({ hash }) => hash === '#/events')
  // Whoever has just declined the text sync is not invited again on the home page.
  await page.getByRole('link', { name: 'Set up iMessage' }).waitFor()
  await page.getByRole('heading', { name: 'Upcoming' }).waitFor()
  expect(await page.getByRole('region', { name: 'Set up iMessage' }).count()).toBe(0)

  // `void` keeps the assigned address from being handed back as a result.
  await page.evaluate(() => void (location.hash = '/settings/general'))
  await page.getByRole('radio', { name: 'Violet' }).click()
  await page.getByRole('combobox', { name: 'Theme' }).click()
  await page.getByRole('option', { name: 'Dark' }).click()
  await page.locator('html.dark').waitFor()
  // The first app has to be gone before another uses its home, and an exit code of 0 means that it
  // wasn't killed.
  expect(await firstRun.quit()).toBe(0)

  const secondRun = new RunningApp({ home, environment })
  const laterPage = await secondRun.mainPage()
  // The permissions are still given as undetermined, yet the app goes straight to the home page,
  // because it remembers that the user has been led through.
  await laterPage.waitForURL(({ hash }) => hash === '#/events')
  await laterPage.evaluate(() => void (location.hash = '/settings/general'))
  await laterPage.getByRole('radio', { name: 'Violet', checked: true }).waitFor()
  await laterPage.locator('html.dark').waitFor()
  expect(await secondRun.quit()).toBe(0)
})

it('does not wait for a microphone on a computer without sound', async () => {
  // The socket doesn't exist, so every attempt to reach a sound server fails.
  const environment = { KIROA_WEBAPP_URL: backend.origin, PULSE_SERVER: 'unix:/nowhere' }
  const app = new RunningApp({ home: signedInHome(backend), environment })
  const page = await app.mainPage()
  // Getting this far is the point of the test: an app waiting for a microphone would hang here.
  await passVideoQuestion(page)
  expect(await app.quit()).toBe(0)
})
