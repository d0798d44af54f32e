/*
 * Takes one account through a spent sign-in link, a good one, a restart and a logout, and checks
 * after each what the app, its disk and the backend know. The app, its second start and the
 * everyday browser share one home folder, so what was saved carries over. `app` and `page` are
 * reassigned at the restart, and the helpers that close over them follow. The steps build on each
 * other, so their order matters.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../backend/start-backend.ts'
import { DefaultBrowser } from './support/default-browser.ts'
import { eventually, newHome, RunningApp } from './support/running-app.ts'

const backend = await startBackend()
afterAll(() => backend.close())
// No header takes this address, so that each request has to do without it.
backend.records.of('user').change(backend.records.of('user').all()[1]!.id, { email: 'łukasz@fernhollow.example' })

it('signs in through the default browser, stays signed in over a restart, and signs out', async () => {
  const home = newHome()
  const browser = new DefaultBrowser(home, backend.origin)
  const start = () => new RunningApp({ home, environment: { KIROA_WEBAPP_URL: backend.origin } })
  // Reads from whichever app is current, and throws if it is called before `app` has its first
  // value.
  const settings = () => readFileSync(join(app.userData, 'settings.json'), 'utf8')

  let app = start()
  let page = await app.mainPage()
  expect(await page.evaluate(() => window.desktopBridge.auth.getSession())).toBeNull()
  const signIn = page.getByRole('button', { name: 'Sign in via browser' })
  await signIn.click()
  const usedPage = await browser.tab(`${backend.origin}/desktop-auth`)
  const usedLink = usedPage.getByRole('link', { name: 'Open Kiroa' })
  // Unsealing the value here spends it before the app receives it, so the click that follows must
  // end in the expiry message.
  backend.signIns.unseal(new URL((await usedLink.getAttribute('href'))!).searchParams.get('sealed')!)
  await usedLink.click()
  await page.getByText('This sign-in has expired').waitFor()
  // `tab` takes the first tab whose address begins as asked, so the spent page must leave that
  // address or the next lookup could find it again.
  await usedPage.goto('about:blank')

  await signIn.click()
  const signInPage = await browser.tab(`${backend.origin}/desktop-auth`)
  await signInPage.getByRole('radio').nth(1).check()
  await signInPage.getByRole('link', { name: 'Open Kiroa' }).click()
  await signInPage.getByText('You can close this page').waitFor()
  const session = await eventually(() => page.evaluate(() => window.desktopBridge.auth.getSession()))

  // The page passes no headers, so whatever identifies the user has to be added outside it.
  const askBackend = () =>
    page.evaluate((url) => window.desktopBridge.apiFetch({ url, headers: {} }), `${backend.origin}/api/desktop-bff/session`)
  expect(JSON.parse((await askBackend()).body)).toMatchObject({ user: { id: session.userId, email: session.userEmail } })

  await page.evaluate((url) => window.desktopBridge.openExternal(url), `${backend.origin}/meetings`)
  await browser.tab(`${backend.origin}/meetings`)
  await browser.close()

  const draft = { orgId: session.orgId, ownerId: session.userId, draftId: 'd1', title: 'Call with Acme' }
  // 100,000 is a multiple of four, so this is whole base64 without padding, for 75,000 bytes. The
  // save has to answer with `updatedAt`, 2, and not with the time of the clock.
  const record = { ...draft, version: 1 as const, createdAt: 1, updatedAt: 2, yjsStateBase64: 'A'.repeat(100_000) }
  expect(await page.evaluate((note) => window.desktopBridge.noteDraft.save(note), record)).toEqual({ success: true, savedAt: 2 })
  // The answer comes once everything so far is on the disk.
  expect(settings()).toContain(session.userEmail)
  expect(settings()).not.toContain(session.token)

  expect(await app.quit()).toBe(0)
  app = start()
  page = await app.mainPage()
  // This compares the token as well: it must outlast the restart although the settings don't hold
  // it in plain text.
  expect(await page.evaluate(() => window.desktopBridge.auth.getSession())).toEqual(session)
  expect(await page.evaluate((key) => window.desktopBridge.noteDraft.load(key), draft)).toEqual(record)

  await page.evaluate(() => window.desktopBridge.auth.logout())
  expect(await page.evaluate(() => window.desktopBridge.auth.isAuthenticated())).toBe(false)
  expect(await page.evaluate((key) => window.desktopBridge.noteDraft.load(key), draft)).toBeNull()
  expect(await askBackend()).toMatchObject({ status: 401 })
  expect(await app.quit()).toBe(0)
  expect(settings()).not.toContain(session.userEmail)
})
