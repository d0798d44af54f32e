/*
 * Films a window that flashes while tones sound, then compares the two in the exported file to see
 * whether picture and sound have drifted apart. The tests share one meeting object, whose app is
 * started before the first of them and ended after the last, and each test begins its own
 * recordings in it. Where the film itself is examined, the path is the same: open a flashing
 * window, record, film, wait until pictures flow, flash, end the recording and export.
 */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { accessibilityFaults } from './support/accessibility.ts'
import { closeWindow } from './support/desktop.ts'
import { floatingBounds, NUB, openOtherProgram, pointAt, useRealFocus, xdotool } from './support/floating-windows.ts'
import { openMeeting } from './support/planned-meeting.ts'
import { descendants } from './support/processes.ts'
import { eventually } from './support/running-app.ts'
import { FilmedMeeting } from './support/video/filmed-meeting.ts'
import { FLASHES, IN_STEP, offsetsIn, tonesIn } from './support/video/flashes-and-tones.ts'
import { FlashingWindow } from './support/video/flashing-window.ts'

/** The page waits less for any answer of the app. */
const STANDSTILL_AFTER_STOP_MS = 12_000

/** The app gives up on them after 15 seconds. */
const LAST_WORDS_MS = 12_000

/**
 * At one and a half bytes for each pixel, as in 4:2:0 video, 1280 × 720 pixels make 1,382,400
 * bytes.
 */
const BYTES_OF_A_PICTURE = 1280 * 720 * 1.5

const WINDOW_GONE = 'The recorded window was closed. Choose another to go on with the video.'
const ONLY_SOUND = 'Only sound is being recorded'
const FAILED = 'Video recording failed'

const meeting = await FilmedMeeting.prepare()
beforeAll(() => meeting.startApp())
afterAll(() => meeting.end())

/**
 * Looks the process up afresh at each call, since the grabber comes and goes with the film while
 * the app lives on.
 */
const screenGrabber = () => descendants(meeting.app.pid).find(({ command }) => command.includes('x11grab'))
const isScreenCaptured = () => screenGrabber() !== undefined

/** A loaded machine takes seconds to start the grabber. The film is black until then, as it is while a window is minimised. */
function picturesFlow(): boolean {
  // The grabber may end while it is looked at.
  const { stdout } = spawnSync('cat', [`/proc/${screenGrabber()?.pid}/io`], { encoding: 'utf8' })
  // The kernel counts in wchar what a process has written since it began, so more than one
  // picture's worth means that pictures are leaving the grabber. Without a grabber, cat finds no
  // file and prints nothing, the number becomes NaN, and the comparison is false.
  return Number(/^wchar: (\d+)/m.exec(stdout)?.[1]) > BYTES_OF_A_PICTURE
}

/**
 * Flashes before the first picture would fall into the black part of the film while their tones
 * are heard, so the wait has to come first.
 */
async function flashOnFilm(window: FlashingWindow): Promise<void> {
  await eventually(picturesFlow)
  await meeting.flash(window)
}

/**
 * The window is closed when the test finishes, or its title would still be on offer in the next
 * test's picker. Some tests also close it themselves, so close has to bear a second call.
 */
async function openFlashingWindow(): Promise<FlashingWindow> {
  const window = await FlashingWindow.open(meeting.sound)
  onTestFinished(() => window.close())
  return window
}

it('films a window in step with the sound, and frees the space again', async () => {
  const { page } = meeting
  const window = await openFlashingWindow()
  await meeting.record('Prices')
  // From then on the sound comes later, since echoes are taken out of it.
  await meeting.hearsSpeakers()
  await meeting.sound.say('Good morning.', 'speakers')
  await meeting.select(FlashingWindow.TITLE)
  // The picker stays open after select, so it can be examined here before the film begins.
  expect(await accessibilityFaults(page, 'source picker')).toEqual([])
  await meeting.film(FlashingWindow.TITLE)
  await flashOnFilm(window)
  await meeting.dockButton('Stop').click()
  const file = await meeting.exported()
  // The list has one entry for each round of flashes, so a single round gives a single offset.
  expect(offsetsIn(file)).toEqual([IN_STEP])
  expect(await meeting.video()).toMatchObject({ partial: false })
  expect(isScreenCaptured()).toBe(false)

  await page.evaluate(() => void (location.hash = '/settings/recording'))
  await page.getByRole('button', { name: 'Free up space' }).click()
  await page.getByRole('checkbox', { name: 'Prices' }).click()
  expect(await accessibilityFaults(page, 'free up space')).toEqual([])
  await page.getByRole('button', { name: /^Delete 1 video/ }).click()
  // The deletion goes on after the click, so the file is looked for only once the page counts
  // nothing as used. The 0 KB also needs this test to come before the others: only one video is
  // deleted, and another one would still take up space.
  await page.getByText('0 KB of 5 GB used').waitFor()
  expect(existsSync(file)).toBe(false)
})

it('films on while the app stands still, until the Stop that is pressed meanwhile', async () => {
  const window = await openFlashingWindow()
  await meeting.record('Standstill')
  await meeting.film(FlashingWindow.TITLE)
  await flashOnFilm(window)
  // The signal halts the main process alone, while its child processes run on. The finally block
  // has to wake it whatever happens, since a halted app could neither serve the next tests nor
  // end.
  process.kill(meeting.app.pid, 'SIGSTOP')
  try {
    await window.flash(FLASHES)
    await wait(2000)
    await meeting.dockButton('Stop').click()
    // This round begins two seconds after Stop, while the app is still halted and cannot have
    // heard of the click.
    await Promise.all([wait(STANDSTILL_AFTER_STOP_MS), wait(2000).then(() => window.flash(FLASHES))])
  } finally {
    process.kill(meeting.app.pid, 'SIGCONT')
  }
  // Three rounds were flashed, the third of them after Stop. Two offsets, and 2 × FLASHES tones in
  // the sound file, show that neither its pictures nor its sound were kept.
  expect(offsetsIn(await meeting.exported())).toEqual([IN_STEP, IN_STEP])
  const { partial, root } = (await meeting.video())!
  expect([partial, tonesIn(join(root, 'processed/system.m4a')).length]).toEqual([false, 2 * FLASHES])
})

it('keeps in step through a reload, a lost connection and a closed window, in whose place another is filmed', async () => {
  const window = await openFlashingWindow()
  await meeting.record('Trouble')
  await meeting.film(FlashingWindow.TITLE)
  await flashOnFilm(window)

  await meeting.page.reload()
  // The status has to come back by itself: nothing is chosen again after the reload.
  await meeting.page.getByRole('status', { name: 'Recording window' }).waitFor()
  await flashOnFilm(window)

  meeting.backend.gateway.misbehave({ now: { kind: 'drop' }, refuseSessions: 2 })
  // This round does not wait for the connection, whereas the next one waits for hearsSpeakers, so
  // the film has flashes from both the gap and the time after it.
  await flashOnFilm(window)
  await meeting.hearsSpeakers(2)
  await flashOnFilm(window)

  // Gathers the addresses of failed loads from here to the end of the test, through the closed
  // windows, the reload and the new choices. The list has to stay empty.
  const failedRequests: string[] = []
  meeting.page.on('console', (message) => message.text().startsWith('Failed to load') && failedRequests.push(message.location().url))
  await window.close()
  await meeting.page.getByText(ONLY_SOUND).waitFor()
  // A new window may have the id of the closed one. After a reload, too, only what is chosen is filmed.
  const closed = await openFlashingWindow()
  await meeting.page.reload()
  await meeting.page.getByText(ONLY_SOUND).waitFor()
  // The next choice comes to nothing, which leaves the video as it is.
  await meeting.dockButton(FAILED).click()
  const picker = await meeting.select(FlashingWindow.TITLE)
  // Closing the window between the selection and the start makes the picker start on a window that
  // is no longer there.
  await closed.close()
  await picker.getByRole('button', { name: 'Start recording' }).click()
  await picker.waitFor({ state: 'detached' })
  await meeting.page.getByText(ONLY_SOUND).waitFor()
  const next = await openFlashingWindow()
  await meeting.dockButton(FAILED).click()
  await (await meeting.select(FlashingWindow.TITLE)).getByRole('button', { name: 'Start recording' }).click()
  await meeting.page.getByRole('status', { name: 'Recording window' }).waitFor()
  await flashOnFilm(next)

  await next.close()
  await meeting.page.getByText(WINDOW_GONE).waitFor()
  await meeting.dockButton(FAILED).waitFor()
  await meeting.dockButton('Stop').click()
  await meeting.dockButton('Resume').waitFor()
  // The five rounds are the one before the reload, the one after it, the one without the
  // connection, the one with it back, and the one in the second window. A gap that shortened the
  // picture but not the sound would put the later ones out of step.
  expect(offsetsIn(await meeting.exported())).toEqual([IN_STEP, IN_STEP, IN_STEP, IN_STEP, IN_STEP])
  expect(failedRequests).toEqual([])
})

it('films what is chosen on the nub while the window is hidden, and keeps it when the app is killed', async () => {
  const window = await openFlashingWindow()
  await meeting.record('Power cut')
  await meeting.page.getByRole('dialog', { name: 'Choose what to record' }).waitFor()
  // The dialog was waited for in the main window first, so the question is already open when that
  // window goes and the nub has to take it over.
  closeWindow('Kiroa Desktop')
  const picker = await meeting.app.smallPage('recording-nub-source-picker')
  // The nub shows no titles, and of this window no program either.
  await pointAt('Choose what to record', picker.getByRole('button', { name: 'Record Window' }))
  xdotool('click', 1)
  await eventually(() => !floatingBounds('Choose what to record'))
  await meeting.hearsSpeakers()
  await flashOnFilm(window)

  // No Stop comes before the crash, so the export has to be made from what was already on disk.
  // The meeting object keeps the id, which leads the new app back to the same recording.
  await meeting.app.crash()
  await meeting.startApp()
  await openMeeting(meeting.page, meeting.meetingId)
  expect(offsetsIn(await meeting.exported())).toEqual([IN_STEP])
})

it('films nothing more once Stop is pressed on the nub, however long the last words take', async () => {
  const { app, backend, page } = meeting
  await openFlashingWindow()
  await meeting.record('From the nub')
  await meeting.film(FlashingWindow.TITLE)
  await eventually(picturesFlow)
  await useRealFocus(page)
  const other = await openOtherProgram()
  onTestFinished(other.close)
  const nub = await app.smallPage('recording-nub')
  backend.gateway.misbehave({ now: { kind: 'late', ms: LAST_WORDS_MS } })
  await pointAt(NUB, nub.getByRole('img', { name: 'Recording live' }))
  await pointAt(NUB, nub.getByRole('button', { name: 'Stop recording' }))
  xdotool('click', 1)
  await eventually(() => !isScreenCaptured())
  const isRecording = () => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording)
  // The grabber is gone while the recording still waits for its late last words, which is the very
  // moment this test is about. Without the delay at the gateway the recording might already have
  // ended here.
  expect(await isRecording()).toBe(true)
  await eventually(async () => !(await isRecording()))
  expect(await meeting.video()).toMatchObject({ partial: false })
})

it('lets go of the screen when the user turns video off, and when the session ends', async () => {
  const { page } = meeting
  // This flips the switch and does not set it, so the first call turns the video off and the
  // second turns it on again.
  const toggleVideo = async () => {
    await page.evaluate(() => void (location.hash = '/settings/recording'))
    await page.getByRole('switch', { name: 'Record meeting video' }).click()
  }
  await openFlashingWindow()
  await meeting.record('Second thoughts')
  await meeting.film(FlashingWindow.TITLE)
  expect(isScreenCaptured()).toBe(true)
  await toggleVideo()
  await eventually(() => !isScreenCaptured())
  await toggleVideo()
  // The settings have taken the place of the meeting in the page, so it has to be opened again
  // before its dock can be used.
  await openMeeting(page, meeting.meetingId)
  await meeting.dockButton('Stop').click()
  await meeting.dockButton('Resume').waitFor()

  await meeting.record('Signed out')
  await meeting.film(FlashingWindow.TITLE)
  // The main process signs out by itself, as when a session expires.
  await page.evaluate(() => window.desktopBridge.auth.logout())
  await eventually(() => !isScreenCaptured())
})
