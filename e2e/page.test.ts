/*
 * Runs the desktop app against a local backend and checks sign-in, scroll positions and outgoing
 * reports through its main page. Each test launches its own app and ends by expecting quit to give
 * 0. All but one share a single backend, whose records and received events carry over from test to
 * test; the one that adds 150 meetings starts its own. What happens with a delay, in the page or
 * at the backend, is polled with eventually before exact checks are made.
 */
import { afterAll, expect, it } from 'vitest'
import { addMeeting } from '../backend/meetings/new-meeting.ts'
import { startBackend } from '../backend/start-backend.ts'
import { DefaultBrowser } from './support/default-browser.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, newHome, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
afterAll(() => backend.close())

/**
 * The caller's variables are spread last, so a test can replace KIROA_WEBAPP_URL.
 */
const start = (home: string, environment = {}) =>
  new RunningApp({ home, environment: { KIROA_WEBAPP_URL: backend.origin, ...environment } })

it('lets one person in after another, and tells the second nothing of the first', async () => {
  const home = newHome()
  const browser = new DefaultBrowser(home, backend.origin)
  const app = start(home)
  const page = await app.mainPage()
  const accountMenu = page.getByRole('button', { name: 'Open account menu' })

  // The same index picks the radio button and the user record below, so both must list people in
  // the same order.
  const signIn = async (person: number) => {
    await page.getByRole('button', { name: 'Sign in via browser' }).click()
    const signInPage = await browser.tab(`${backend.origin}/desktop-auth`)
    await signInPage.getByRole('radio').nth(person).check()
    await signInPage.getByRole('link', { name: 'Open Kiroa' }).click()
    await page.waitForURL(({ hash }) => hash !== '#/login')
    await openHomePage(page)
    const { id, display_name } = backend.records.of('user').all()[person]!
    await accountMenu.getByText(String(display_name)).waitFor()
    // The next sign-in opens a tab of its own.
    await signInPage.goto('about:blank')
    return { id, name: String(display_name) }
  }

  const first = await signIn(0)
  await accountMenu.click()
  await page.getByRole('menuitem', { name: 'Log out' }).click()
  await page.getByRole('heading', { name: 'Every call captured.' }).waitFor()
  expect(await page.evaluate(() => window.desktopBridge.auth.getSession())).toBeNull()

  const second = await signIn(1)
  // textContent also covers hidden elements, so a leftover menu or dialog with the first name
  // fails too.
  expect(await page.locator('body').textContent()).not.toContain(first.name)
  await browser.close()

  const events = (name: string) => backend.received.events.filter(({ event }) => event === name).map(({ properties }) => properties)
  // Events arrive with a delay. The second person's session_ready comes after the logout, so the
  // resets are counted only once it is there.
  await eventually(() => events('session_ready').some(({ distinct_id }) => distinct_id === second.id))
  // Compares the whole list, so any other reset received by the shared backend up to here would
  // fail this.
  expect(events('session_reset_completed')).toEqual([expect.objectContaining({ reason: 'logout', path: '/events' })])
  expect(events('session_reset_completed')[0]?.distinct_id).not.toBe(first.id)
  expect(await app.quit()).toBe(0)
})

it('leads back to the sign-in screen when the backend ends the session', async () => {
  const app = start(signedInHome(backend))
  const page = await app.mainPage()
  await openHomePage(page)
  await page.getByRole('button', { name: 'Open account menu' }).waitFor()
  const signIns = backend.records.of('desktop_sign_in')
  for (const { id } of signIns.all()) signIns.delete(id)
  // Changing the hash navigates without a reload, so the running page itself has to notice that
  // its session is gone.
  await page.evaluate(() => (location.hash = '/meetings/gone'))
  await page.getByRole('button', { name: 'Sign in via browser' }).waitFor()
  expect(await page.evaluate(() => window.desktopBridge.auth.isAuthenticated())).toBe(false)
  expect(await app.quit()).toBe(0)
})

it('opens a page at its top with nothing selected, and goes back to where the last one was left', async () => {
  const app = start(signedInHome(backend))
  const page = await app.mainPage()
  await openHomePage(page)
  await page.setViewportSize({ width: 820, height: 300 })
  // Moves every element in main, whichever one scrolls, and returns the largest offset. Browsers
  // clamp scrollTop: with 25 pixels of overflow, scrolled(60) returns 25. Without an argument it
  // only reads.
  const scrolled = (by = 0) =>
    page.evaluate((distance) => {
      const parts = [...document.querySelectorAll('main, main *')]
      for (const part of parts) part.scrollTop += distance
      return Math.max(...parts.map((part) => part.scrollTop))
    }, by)
  const open = async (name: string) => {
    await page.getByRole('link', { name }).click()
    await page.getByRole('heading', { name, level: 1 }).waitFor()
  }

  await page.keyboard.press('Control+a')
  await page.evaluate(() => void (location.hash = '/settings/general'))
  await open('Notifications')
  expect(await page.evaluate(() => getSelection()?.toString())).toBe('')
  const left = await scrolled(60)
  // At 0 the check after going back would pass even if nothing were restored.
  expect(left).toBeGreaterThan(0)
  await open('Recording')
  await eventually(async () => (await scrolled()) === 0)
  await page.evaluate(() => history.back())
  await eventually(async () => (await scrolled()) === left)

  await openHomePage(page)
  const row = page.getByRole('button', { name: /Pipeline review/ })
  await row.scrollIntoViewIfNeeded()
  // The page hears of scrolling with its next frame.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  await row.click()
  await page.getByRole('heading', { level: 1 }).waitFor()
  await page.getByRole('button', { name: 'Back to home' }).click()
  await page.getByRole('heading', { name: 'Upcoming' }).waitFor()
  // A list opened afresh would stand at 0; more than 300 means further down than the whole height
  // of the window.
  await eventually(async () => (await scrolled()) > 300)
  expect(await app.quit()).toBe(0)
})

it('keeps past meetings in place while the first ones of a new day arrive above them', async () => {
  const busyBackend = await startBackend()
  const { origin, records } = busyBackend
  const user = records.of('user').all()[0]!
  const recorded = records.of('meeting').find((meeting) => meeting.is_recorded === true && meeting.invitee_user_id_list.includes(user.id))!
  // Negative hours lie in the past. The copy keeps all else from the recorded meeting, but needs a
  // new id to count as another one.
  const addAfter = (hours: number) => {
    const starts_at = new Date(Date.now() + hours * 60 * 60_000).toISOString()
    addMeeting(records, user.id, { ...recorded, id: crypto.randomUUID(), starts_at, started_at: starts_at, ended_at: starts_at })
  }
  // Four meetings a day, from 6 to 900 hours back, make a list long enough to scroll past 7500
  // pixels.
  for (let index = 1; index <= 150; index++) addAfter(-6 * index)
  const app = start(signedInHome(busyBackend), { KIROA_WEBAPP_URL: origin })
  const page = await app.mainPage()
  await openHomePage(page)
  const home = page.locator('[data-scroll-restoration-id=meetings-home]')
  const scrollTo = (top: number) => home.evaluate((element, to) => element.scrollTo(0, to), top)
  // 1e6 is clamped to the current bottom, so each try goes as far as the list reaches by then.
  await eventually(async () => {
    await scrollTo(1e6)
    return (await home.evaluate(({ scrollTop }) => scrollTop)) > 7500
  })
  // Jumps to where no rows are drawn yet.
  await scrollTo(0)
  await page.waitForTimeout(500)
  await scrollTo(6000)
  await page.waitForTimeout(500)
  // Takes the first row in document order whose top is more than 300 pixels below the window's
  // top: of 210, 300 and 390 it is 390.
  const rowInView = await home.evaluate((element) => {
    const rows = [...element.querySelectorAll('li[data-testid^=meeting-row-]')]
    return rows.find((row) => row.getBoundingClientRect().top > 300)!.getAttribute('data-testid')!
  })
  const place = async () => (await page.getByTestId(rowInView).boundingBox())!.y
  const before = await place()
  for (const hours of [48, 49]) addAfter(hours)
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  // Shows that rows came in above; comparing earlier would pass with nothing changed. If they add
  // 180 pixels, scrollTop must go from 6000 to 6180 for the row to stay put.
  await eventually(() => home.evaluate(({ scrollTop }) => scrollTop > 6000))
  expect(await place()).toBe(before)
  expect(await app.quit()).toBe(0)
  // afterAll closes only the shared backend.
  await busyBackend.close()
})

it('shows the sign-in screen while the backend is out of reach', async () => {
  // The home is signed in, so it is the failed connection that brings up the sign-in screen.
  const app = start(signedInHome(backend), { KIROA_WEBAPP_URL: 'http://localhost:1' })
  const page = await app.mainPage()
  await page.getByRole('button', { name: 'Sign in via browser' }).waitFor()
  expect(await app.quit()).toBe(0)
})

it('tells outside services how the page works, but not on what', async () => {
  const app = start(signedInHome(backend), {
    KIROA_ERROR_REPORTING_ADDRESS: `${backend.origin.replace('//', '//key@')}/1`,
    KIROA_MONITORING_TOKEN: 'token',
    KIROA_MONITORING_APPLICATION_ID: 'page',
    KIROA_MONITORING_SITE: backend.origin
  })
  const page = await app.mainPage()
  await openHomePage(page)
  await page.getByRole('button', { name: 'Open account menu' }).waitFor()
  const { id, title } = backend.records.of('meeting').all()[0]!
  const { events, errorReports, monitoring } = backend.received

  // Monitoring tells what was pressed by the names that elements have for tests.
  await page.getByTestId(`meeting-row-open-${id}`).click()
  await page.getByRole('button', { name: 'Back to home' }).waitFor()
  await page.evaluate(async (meetingTitle) => {
    await fetch('/recording.mp4?signature=secret')
    console.error('API Error:', meetingTitle)
    // Thrown from a timer, the error goes uncaught in the page instead of rejecting this evaluate
    // call.
    setTimeout(() => {
      throw new Error('a stray failure')
    })
  }, title)
  await eventually(() => JSON.stringify(errorReports).includes('a stray failure'))
  await page.reload()
  // The route must appear with its placeholder where the meeting's id would be. These waits also
  // ensure that the checks below don't pass on empty lists.
  await eventually(() => JSON.stringify(monitoring).includes('app://kiroa-desktop/meetings/$meetingId'))
  await eventually(() => events.some(({ event, properties }) => event === 'session_ready' && properties.path === '/meetings/$meetingId'))

  // Searches the JSON text, where quotes and backslashes are escaped, so a secret containing them
  // would not be found.
  const isTold = (secret: string, ...services: unknown[][]) => JSON.stringify(services).includes(secret)
  expect(isTold(String(title), events, errorReports, monitoring)).toBe(false)
  expect(isTold('signature', events, errorReports, monitoring)).toBe(false)
  expect(isTold(id, monitoring)).toBe(false)
  // Some events have a field for their meeting.
  expect(isTold(`meetings/${id}`, events)).toBe(false)
  expect(await app.quit()).toBe(0)
})
