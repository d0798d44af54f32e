/*
 * Tests the small windows that the app puts over other programs: the card that offers or warns,
 * and the nub with its picker and transcript. A test starts the app on a signed-in home, brings
 * about what makes such a window appear, and works the desktop from outside with xdotool while
 * Playwright reads the pages. The real pointer and focus are needed because the checks ask which
 * window gets a click or a key. Backend, sound and pointer are shared, so the clean-up that a test
 * registers matters to the next.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import type { Point } from '#native/shell/geometry.ts'
import { startBackend } from '../backend/start-backend.ts'
import { accessibilityFaults } from './support/accessibility.ts'
import { closeWindow, windowTitles } from './support/desktop.ts'
import { addressesOf } from './support/environment-of.ts'
import { floatingBounds, NUB, openOtherProgram, pointAt, useRealFocus, xdotool } from './support/floating-windows.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp, userDataIn } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))

const environment = { ...addressesOf(backend), ...sound.environment }
/**
 * Where the nub's window stands when docked, by its upper left corner; toMatchObject leaves its
 * size open.
 */
const ZONES = { right: { x: 1272, y: 360 }, bottom: { x: 640, y: 712 } }

async function startApp(home: string): Promise<{ app: RunningApp; page: Page }> {
  const app = new RunningApp({ home, environment })
  // Registered before the first wait, so that an app which fails to get ready is quit as well. The
  // docking test also quits its first app itself, so quit has to bear a second call.
  onTestFinished(async () => {
    await app.quit()
    // A pointer that stays behind would hover over the next test's window.
    xdotool('mouseup', 1, 'mousemove', 1439, 899)
  })
  const page = await app.mainPage()
  await page.getByRole('button', { name: 'New note' }).first().waitFor()
  await useRealFocus(page)
  return { app, page }
}

/** Has the nub open, and goes for its button at once, on a machine so busy that the widget grows at a tenth of its speed. */
async function pointAtNewNote(nub: Page): Promise<Point> {
  const session = await nub.context().newCDPSession(nub)
  await session.send('Animation.setPlaybackRate', { playbackRate: 0.1 })
  // Pointing at the widget makes it open, and the button is then aimed at while it is still
  // growing. The point is returned for pickUp.
  await pointAt(NUB, nub.locator('.nub-widget'))
  return await pointAt(NUB, nub.getByRole('button', { name: 'New note' }))
}

async function goToOtherProgram(): ReturnType<typeof openOtherProgram> {
  const program = await openOtherProgram()
  // returnByNub closes its program early, so close has to bear a second call here.
  onTestFinished(program.close)
  return program
}

const isRecording = (page: Page) => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording)
const nubPlace = () => floatingBounds(NUB)

/** Presses where the pointer is and pulls until the window has begun to follow. */
async function pickUp(title: string, { x, y }: Point, step: number): Promise<void> {
  const before = floatingBounds(title)!.x
  xdotool('mousedown', 1)
  await eventually(() => {
    // The pointer goes one step further with each try until the window leaves its place; a
    // negative step pulls to the left. The mouse button is still down afterwards, and the caller
    // has to move on and let go.
    xdotool('mousemove', (x += step), y)
    return floatingBounds(title)!.x !== before
  })
}

it('offers to take notes over a full-screen call, and records it from the nub to its end', async () => {
  const { app, page } = await startApp(signedInHome(backend))
  const call = await goToOtherProgram()
  // runApp answers with what ends the calling program, and that goes straight to onTestFinished.
  onTestFinished(await sound.runApp('zoom', 'records', 'microphone'))

  const card = await app.smallPage('notification')
  await pointAt('Notification', card.getByRole('button', { name: 'Take notes' }))
  // At the top right, but below the top bar of the main window, which stands there, too.
  expect(floatingBounds('Notification')).toEqual({ x: 1040, y: 76, width: 396, height: 80 })
  // The main window and the other program already make two, so the card is not counted among the
  // desktop's windows.
  expect(windowTitles()).toHaveLength(2)
  expect(call.hasKeyboard()).toBe(true)
  expect(await accessibilityFaults(card, 'A notice')).toEqual([])
  xdotool('click', 1)
  await expect.poll(() => isRecording(page)).toBe(true)
  await expect.poll(() => floatingBounds('Notification')).toBeUndefined()
  // No nub yet: it comes once the other program is activated again.
  expect(nubPlace()).toBeUndefined()

  xdotool('search', '--name', 'Other program', 'windowactivate')
  await expect.poll(nubPlace).toMatchObject(ZONES.right)
  const nub = await app.smallPage('recording-nub')
  // The nub's page gets one bridge of its own and not the desktopBridge of the main window.
  expect(await nub.evaluate(() => Object.keys(window).filter((name) => /API$|Bridge$/.test(name)))).toEqual(['recordingNubAPI'])

  // It asks what to film.
  const picker = await app.smallPage('recording-nub-source-picker')
  await pointAt('Choose what to record', picker.getByRole('button', { name: 'Close' }))
  expect(await accessibilityFaults(picker, 'The sources beside the nub', { isAlwaysDark: true })).toEqual([])
  xdotool('click', 1)
  await expect.poll(() => floatingBounds('Choose what to record')).toBeUndefined()

  // A point 60 to the right and 90 down from the nub's corner has to belong to the program
  // underneath, which counts the click.
  xdotool('mousemove', ZONES.right.x + 60, ZONES.right.y + 90, 'click', 1)
  await expect.poll(call.clicks).toBe(1)

  const strip = nub.getByRole('img', { name: 'Recording live' }).locator('> span')
  // A set keeps different positions only, so the poll ends when the moving strip has been seen in
  // four.
  const poses = new Set<string>()
  await expect.poll(async () => poses.add(await strip.evaluate((element) => getComputedStyle(element).translate)).size).toBe(4)
  // Pointing at the nub opens the transcript, which stays while the pointer moves on to it and
  // closes when the pointer is away from both.
  await pointAt(NUB, nub.getByRole('img', { name: 'Recording live' }))
  const transcript = await app.smallPage('recording-nub-transcript')
  await pointAt('Kiroa live transcript', transcript.getByRole('button', { name: 'Open full' }))
  await sound.say('Thank you for your time', 'speakers')
  await transcript.getByText(/your time/i).waitFor()
  expect(await accessibilityFaults(transcript, 'The transcript beside the nub', { isAlwaysDark: true })).toEqual([])
  xdotool('mousemove', 500, 100)
  await expect.poll(() => floatingBounds('Kiroa live transcript')).toBeUndefined()

  const session = await nub.context().newCDPSession(nub)
  // Not awaited, and its failure swallowed, since a page that crashes cannot be relied on to
  // answer. A new nub must take its place while the recording goes on.
  session.send('Page.crash').catch(() => {})
  await eventually(() => nub.isClosed())
  const nextNub = await app.smallPage('recording-nub')
  await pointAt(NUB, nextNub.getByRole('button', { name: 'Open Kiroa' }))
  expect(await isRecording(page)).toBe(true)
  await pointAt(NUB, nextNub.getByRole('button', { name: 'Stop recording' }))
  expect(await accessibilityFaults(nextNub, 'The recording nub')).toEqual([])
  xdotool('click', 1)
  await expect.poll(() => isRecording(page)).toBe(false)
  await expect.poll(nubPlace).toBeUndefined()
  expect(app.output).not.toContain('The main window page ended')
  // Still the one click from before, so the press on Stop did not reach the other program, nor did
  // it take the keyboard away.
  expect([call.clicks(), call.hasKeyboard()]).toEqual([1, true])
})

async function recordNewNote(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'New note' }).first().click()
  await expect.poll(() => isRecording(page)).toBe(true)
}

it('leads from the nub back into the notes of the call, however late their writer types on', async () => {
  const { app, page } = await startApp(signedInHome(backend))
  await recordNewNote(page)
  const note = page.locator('.ProseMirror:visible')
  await note.waitFor()
  xdotool('type', 'Call')
  await expect.poll(() => note.innerText()).toBe('Call')
  // The caller types right after this without a click, so the text shows whether the keyboard is
  // back at the place it left.
  const returnByNub = async () => {
    const program = await goToOtherProgram()
    const nub = await app.smallPage('recording-nub')
    await pointAt(NUB, nub.getByRole('img', { name: 'Recording live' }))
    xdotool('click', 1)
    await note.waitFor()
    program.close()
    // By now a note that was only opened is read.
    await wait(2500)
  }
  await openHomePage(page)
  await returnByNub()
  xdotool('type', ' Dana')
  await expect.poll(() => note.innerText()).toBe('Call Dana')

  // An open search stays over the page, with what was typed there.
  await openHomePage(page)
  xdotool('key', 'ctrl+k')
  const search = page.getByRole('combobox', { name: 'Search meetings' })
  await search.waitFor()
  xdotool('type', 'Tide')
  await expect.poll(() => search.inputValue()).toBe('Tide')
  await returnByNub()
  xdotool('type', 'well')
  // The second half joins the first, so neither the text nor the place in it was lost.
  await expect.poll(() => search.inputValue()).toBe('Tidewell')
})

it.each<[what: string, prepare: (page: Page) => unknown, notice: string, onPage: string]>([
  [
    'nothing is heard any more',
    recordNewNote,
    'Your sign-in has expired. Nothing is recorded until you sign in.',
    'Your recording then goes on by itself.'
  ],
  ['no call is noticed', () => closeWindow('Kiroa Desktop'), 'No call is noticed until you sign in.', 'Your session has expired.']
])('says over all windows that %s when the sign-in expires, and leads to the next one', async (_, prepare, notice, onPage) => {
  const { app, page } = await startApp(signedInHome(backend))
  // In the second row this closes the main window, yet the page is used afterwards: the window
  // goes, but its page lives on.
  await prepare(page)
  await goToOtherProgram()
  // From here on the session request is answered with 401. The fetch below makes the app meet that
  // at once instead of at some later request. The backend is shared, so the trouble is taken back
  // at the end.
  backend.requestTrouble.misbehave({ '/desktop-bff/session': { status: 401 } })
  onTestFinished(() => backend.requestTrouble.misbehave())
  await page.evaluate((url) => window.desktopBridge.apiFetch({ url, headers: {} }), `${backend.origin}/api/desktop-bff/session`)

  const card = await app.smallPage('notification')
  await card.getByText(notice).waitFor()
  await pointAt('Notification', card.getByRole('button', { name: 'Sign in' }))
  expect(await accessibilityFaults(card, 'The notice of an expired sign-in')).toEqual([])
  xdotool('click', 1)
  await expect.poll(() => floatingBounds('Notification')).toBeUndefined()
  await page.getByText(onPage).waitFor()
  // The click has to bring the main window to the front with the keyboard, even where it was
  // closed.
  expect(await page.evaluate(() => document.hasFocus())).toBe(true)
})

it('lets a card be pushed away without recording, also from its button', async () => {
  const { app } = await startApp(signedInHome(backend))
  onTestFinished(await sound.runApp('zoom', 'records', 'microphone'))
  const button = (await app.smallPage('notification')).getByRole('button', { name: 'Take notes' })
  const cardLeft = () => floatingBounds('Notification')?.x

  const grip = await pointAt('Notification', button)
  // A pull of 40 moves the card from 1040 to 1080, which is not far enough, and it goes back.
  // Though it began on the button, the pull must not count as a press: 'transcribe_on_desktop' may
  // not turn up in the output.
  await pickUp('Notification', grip, 2)
  xdotool('mousemove', grip.x + 40, grip.y)
  await expect.poll(cardLeft).toBe(1080)
  xdotool('mouseup', 1)
  await expect.poll(cardLeft).toBe(1040)

  const title = await pointAt('Notification', button.page().getByRole('alert'))
  await pickUp('Notification', title, 2)
  // The distance counts from where the pointer went down, whatever steps pickUp took, hence 1040 +
  // 120 = 1160. That is far enough, and the card ends as a swipe.
  xdotool('mousemove', title.x + 120, title.y)
  await expect.poll(cardLeft).toBe(1160)
  xdotool('mouseup', 1)
  await app.says('reason: swipe')
  expect(app.output).not.toContain('transcribe_on_desktop')
})

it('docks the nub where it is let go, remembers that, and keeps it on a display that is there', async () => {
  const home = signedInHome(backend)
  const file = join(userDataIn(home), 'settings.json')
  // Far off the desktop, so the nub has to pass over the saved place and take the right zone.
  const recordingNubBounds = { x: 9000, y: -4000, width: 20, height: 20 }
  // Added to the settings that the home already has, and before the start, so that the app finds
  // the place when it reads them.
  writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), recordingNubBounds }))
  const { app, page } = await startApp(home)
  // Brings up the nub without a recording.
  await page.evaluate(() => window.desktopBridge.preferences.setNotificationPreferences({ floatingWidgetVisible: true }))
  await expect.poll(nubPlace).toMatchObject(ZONES.right)
  const nub = await app.smallPage('recording-nub')

  // The nub is grabbed by its 'New note' button. Let go at 800, 780 it docks at the bottom, and
  // the pull must not have begun a recording.
  await pickUp(NUB, await pointAtNewNote(nub), -3)
  xdotool('mousemove', 800, 780, 'mouseup', 1)
  await expect.poll(nubPlace).toMatchObject(ZONES.bottom)
  await nub.locator('[data-visible=false]').waitFor()
  expect(await isRecording(page)).toBe(false)
  await app.quit()

  // The same home again, so the bottom place must come from what the first run saved.
  const next = await startApp(home)
  await expect.poll(nubPlace).toMatchObject(ZONES.bottom)
  const nextNub = await next.app.smallPage('recording-nub')
  await pointAtNewNote(nextNub)
  expect(await accessibilityFaults(nextNub, 'The idle nub')).toEqual([])
  xdotool('click', 1)
  await nextNub.getByRole('img', { name: 'Recording live' }).waitFor()

  // What is left when the right part of the desktop was a monitor of its own, and is unplugged.
  execFileSync('xrandr', ['--setmonitor', 'left', '600/160x900/240+0+0', 'screen'])
  onTestFinished(() => void execFileSync('xrandr', ['--delmonitor', 'left']))
  // The bottom place begins at x 640, beyond a monitor 600 wide. The nub goes to the right zone of
  // what is left, as far from the edge as before: 1440 - 1272 = 168, and 600 - 168 = 432.
  await expect.poll(nubPlace).toMatchObject({ x: 432, y: 360 })
  expect(await isRecording(next.page)).toBe(true)
})
