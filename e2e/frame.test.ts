/*
 * Drives one running app against a backend started for these tests, by the names and roles that
 * its page shows. The backend, the app and the page are shared, so each test starts where the one
 * before it ended. The first three therefore finish on the home page with the sidebar open, and
 * the test that signs out has to stay last.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const app = new RunningApp({ home: signedInHome(backend), environment: { KIROA_WEBAPP_URL: backend.origin } })
let page: Page

beforeAll(async () => {
  page = await app.mainPage()
  await openHomePage(page)
  await link('Home').waitFor()
})
afterAll(async () => {
  await app.quit()
  await backend.close()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const link = (name: string) => page.getByRole('link', { name, exact: true })

it('finds a meeting by the keyboard, and keeps it at hand', async () => {
  await page.keyboard.press('Control+k')
  await page.getByRole('combobox', { name: 'Search meetings' }).fill('pipeline')
  await page.getByRole('option', { name: 'Pipeline review' }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('heading', { name: 'Pipeline review' }).waitFor()

  // Nothing is typed this time, so the meeting has to be listed as soon as the search opens.
  await page.keyboard.press('Control+k')
  await page.getByRole('option', { name: 'Pipeline review' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(page.url()).toContain('/meetings/')
  // The first Escape may close the dialog and no more, as the address still names a meeting.
  // Waiting for the dialog to go keeps this second press from landing in it.
  await page.keyboard.press('Escape')
  await link('Pipeline review').click()
  await page.getByRole('heading', { name: 'Pipeline review' }).waitFor()
  await button('Back to home').click()
  await link('Pipeline review').waitFor()
})

it('makes room for the page by hiding the sidebar', async () => {
  await button('Hide sidebar').click()
  await link('Home').waitFor({ state: 'detached' })
  const main = await page.getByRole('main').boundingBox()
  expect(main?.x).toBeLessThan(20)
  await button('Show sidebar').click()
  await link('Home').waitFor()
})

it('leads through the settings and back', async () => {
  await button('Open account menu').click()
  await page.getByRole('menuitem', { name: 'Settings' }).click()
  await page.getByRole('heading', { name: 'General' }).waitFor()
  await button('Search settings').click()
  await page.getByRole('combobox', { name: 'Search all settings' }).fill('silence')
  await page.keyboard.press('Enter')

  // The checked state is part of what is looked for, so waiting for `warning(false)` is itself the
  // check, before and after the reload.
  const warning = (checked: boolean) => page.getByRole('switch', { name: 'Warn when no speech is captured', checked, disabled: false })
  await warning(true).click()
  await warning(false).waitFor()
  await page.reload()
  await warning(false).waitFor()
  await button('Back to Kiroa').click()
  await link('Home').waitFor()
  expect(page.url()).toMatch(/#\/events$/)
})

it('signs out', async () => {
  await button('Open account menu').click()
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  await button('Sign in via browser').waitFor()
  expect(await page.evaluate(() => window.desktopBridge.auth.isAuthenticated())).toBe(false)
  // `count` doesn't wait, so it has to come after the sign-in button has appeared.
  expect(await page.getByText('Pipeline review').count()).toBe(0)
})
