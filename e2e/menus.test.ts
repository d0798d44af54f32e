/*
 * Drives the app from outside, by tray panel, keyboard, mouse and window list, and checks what its
 * windows and pages do in answer. Each test gets its app from start, which points it at the shared
 * backend, opens the home page and has it quit when the test finishes. Real key presses go to
 * whatever has the focus, so many steps first wait for the right window or page, and their order
 * cannot be changed freely.
 */
import { spawn } from 'node:child_process'
import { copyFileSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { accessibilityFaults } from './support/accessibility.ts'
import { closeWindow, isMinimized, pressKeys, useMouse, windowTitles } from './support/desktop.ts'
import { addressesOf } from './support/environment-of.ts'
import { floatingBounds, pointAt, xdotool } from './support/floating-windows.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp, type AppOptions } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'
import { startTrayPanel } from './support/tray-panel.ts'

const TITLE = 'Kiroa Desktop'

const backend = await startBackend()
afterAll(() => backend.close())

/**
 * The caller's environment is spread last and so wins over the backend's addresses. A caller that
 * passes its own home can start a second app on the same data; otherwise each call signs in a new
 * one.
 */
async function start({ home = signedInHome(backend), environment, ...options }: AppOptions = {}) {
  const app = new RunningApp({ home, environment: { ...addressesOf(backend), ...environment }, ...options })
  // Registered before the first page is awaited, so that an app whose start fails is ended too.
  onTestFinished(async () => {
    await app.quit()
  })
  const page = await app.mainPage()
  await openHomePage(page)
  return { app, page }
}

it('is found in the tray with the next meetings once its window is closed, and quits from there', async () => {
  const panel = await startTrayPanel()
  onTestFinished(() => panel.close())
  const { app, page } = await start({ environment: { ...panel.environment, KIROA_PERMISSIONS: '{"microphone":"granted"}' } })
  // The panel appears only after the app has found none, so the icon has to be put there later,
  // without a restart.
  await app.says('The tray icon is not shown: no panel takes it')
  await panel.appear()
  // An event of the whole day comes before it, and has no times.
  const meeting = await eventually(async () => (await panel.labels()).find((label) => label.includes(' – ')))
  expect(await panel.property('ToolTip')).toContainEqual(expect.stringMatching(/^Kiroa Desktop Dev · .* · now$/))
  // An icon of 64 × 64 pixels with four bytes each makes 16,384 bytes.
  expect(await panel.property('IconPixmap')).toMatchObject([[64, 64, { length: 64 * 64 * 4 }]])

  // Both ways have to bring the window back. The meeting comes second because only that choice
  // also leads to a meeting's page, for which the test waits afterwards.
  for (const bringBack of [panel.clickIcon, () => panel.choose(meeting)]) {
    closeWindow(TITLE)
    await eventually(() => windowTitles().length === 0)
    await bringBack()
    await eventually(() => windowTitles().length === 1)
  }
  await page.waitForURL(({ hash }) => hash.startsWith('#/meetings/'))
  // Kept because the page is already at a meeting, so only a change of address tells that the
  // transcription has opened its own.
  const meetingPage = page.url()
  await panel.choose('Start transcription')
  await page.waitForURL(({ href }) => href !== meetingPage)

  // A page that has only just come back does not listen yet.
  await page.reload({ waitUntil: 'commit' })
  // The reload has only been committed, so this choice can come before the page listens, and it
  // must not be lost.
  await panel.choose('Settings')
  await page.waitForURL(({ hash }) => hash.startsWith('#/settings'))

  await panel.choose('Quit Kiroa')
  expect(await app.exited).toBe(0)
})

it('keeps what was said and typed through a reload in mid-sentence, and through a quit from the tray', async () => {
  const SENTENCE = 'I will send you the contract on Monday morning.'
  const [panel, sound, home] = [await startTrayPanel(), await VirtualSound.start(), signedInHome(backend)]
  onTestFinished(async () => {
    panel.close()
    await sound.stop()
  })
  await panel.appear()
  const { app, page } = await start({ home, environment: { ...panel.environment, ...sound.environment } })
  const note = page.locator('.ProseMirror:visible')
  await panel.choose('Start transcription')
  await eventually(() => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording))
  // Takes what stands between the slash and a question mark: an address ending in meetings/abc?x=1
  // gives abc. It is read only once the recording runs, when the page has reached the new meeting.
  const meetingId = /meetings\/([^?]+)/.exec(page.url())![1]!

  await note.click()
  // Neither promise is awaited yet, so the sentence is spoken while the typing and the reload go
  // on. The load is listened for before the keys are pressed, or it could be missed.
  const [said, reloaded] = [sound.say(SENTENCE, 'room'), page.waitForEvent('load')]
  await page.keyboard.type('Before the reload.')
  pressKeys('ctrl+r')
  await Promise.all([said, reloaded])
  // The sentence has to arrive in the backend as one piece of the transcript, although the page
  // was reloaded in the middle of it.
  await eventually(() => transcriptOf(backend.records, meetingId).some(({ text }) => reads(text, SENTENCE)))

  // The click puts the caret into the restored text and End moves it behind the last word, so that
  // both parts read as one line after the restart.
  await note.getByText('Before the reload.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' Before the end.')
  // Nothing waits for the note to be saved: what was typed last has to survive a quit that follows
  // at once.
  await panel.choose('Quit Kiroa')
  expect(await app.exited).toBe(0)

  const { page: next } = await start({ home, environment: sound.environment })
  await next.evaluate((id) => void (location.hash = `/meetings/${id}`), meetingId)
  await next.getByText('Before the reload. Before the end.').waitFor()
  await next.getByRole('button', { name: 'Resume', exact: true }).waitFor()
})

it('has a menu that Alt brings out and whose shortcuts always work, and tasks in the launcher', async () => {
  const { app, page } = await start()
  const entry = (name: string) => page.getByRole('menuitem', { name, exact: true })
  // Clicks with the real mouse, ten pixels in from the entry's top left corner. The entry has to
  // be visible, since a hidden one has no bounding box.
  const clickEntry = async (name: string): Promise<void> => {
    const { x, y } = (await entry(name).boundingBox())!
    useMouse(TITLE, 'left', { x: Math.round(x) + 10, y: Math.round(y) + 10 })
  }

  const field = page.getByRole('dialog').getByRole('combobox')
  pressKeys('ctrl+k')
  await field.fill('Acme')
  // After the fill the caret stands behind the fourth letter of Acme, so a selection that starts
  // at 0 shows that the menu's entry has worked on the field.
  pressKeys('alt', 'e', 's', 'Return')
  await eventually(() => field.evaluate((input: HTMLInputElement) => input.selectionStart === 0))
  pressKeys('F10')
  await clickEntry('Edit')
  await clickEntry('Cut')
  await expect.poll(() => field.inputValue()).toBe('')
  // Reaches its entry by arrows alone, and the text that was cut has to come back. Entries added
  // to or taken from this menu would change where these steps land.
  pressKeys('alt', 'Right', 'Down', 'Up', 'Up', 'Up', 'Return')
  await expect.poll(() => field.inputValue()).toBe('Acme')
  // Escape leaves the menu without a choice. The x then turns Acme into Acmex only if the field
  // has the keyboard back, with its caret at the end.
  pressKeys('alt', 'Escape', 'x')
  await expect.poll(() => field.inputValue()).toBe('Acmex')
  pressKeys('Escape')

  // The ratio grows with the zoom, so above 1 the page is enlarged, and exactly 1 means that the
  // second entry has set it back.
  pressKeys('alt', 'v', 'z', 'Return')
  await page.waitForFunction(() => devicePixelRatio > 1)
  pressKeys('alt', 'v', 'a', 'Return')
  await page.waitForFunction(() => devicePixelRatio === 1)

  pressKeys('ctrl+comma')
  await page.waitForURL(({ hash }) => hash.startsWith('#/settings'))

  pressKeys('ctrl+shift+alt+d')
  await app.says('Developer mode toggled')
  pressKeys('alt')
  await entry('Debug').waitFor()
  // The arrows count on the Debug menu being in the bar, which is why it is waited for. The walk
  // shows in two ways: a second window opens and the update channel is canary.
  pressKeys('Left', 'Down', 'Right', 'Down', 'Return')
  await eventually(() => windowTitles().length === 2)
  expect(await page.evaluate(() => window.desktopBridge.update.getChannel())).toBe('canary')
  closeWindow('Kiroa Desktop Dev')
  // The keyboard has to be back at the main window, or the next keys would go elsewhere.
  await eventually(() => windowTitles().length === 1 && xdotool('getwindowfocus', 'getwindowname') === TITLE)

  const reloaded = page.waitForEvent('load')
  pressKeys('ctrl+r')
  await reloaded
  await page.getByRole('heading', { name: 'General' }).waitFor()
  // The browser drops the first keys in a new document.
  await eventually(() => isMinimized(TITLE) || pressKeys('ctrl+w'))
  const launcher = readFileSync(join(app.home, 'data/applications/kiroa-desktop-dev.desktop'), 'utf8')
  const env = { ...process.env, HOME: app.home, XDG_CONFIG_HOME: join(app.home, 'config'), XDG_DATA_HOME: join(app.home, 'data') }
  // Runs the task as a desktop would, by giving the Exec line below its name to a shell. The
  // environment names the folders of the running app, whose minimised window then has to come
  // forward with the keyboard.
  spawn(/Name=Open Kiroa\nExec=(.*)/.exec(launcher)![1]!, { shell: true, env, stdio: 'ignore' })
  await eventually(() => xdotool('getwindowfocus', 'getwindowname') === TITLE)

  pressKeys('alt', 'Down', 'Down', 'Return')
  expect(await app.exited).toBe(0)
  // This app was started without a panel, and the lack of a session bus is to be logged once in
  // its whole life, not at each attempt.
  expect(app.log.match(/The tray icon is not shown: there is no session bus/g)).toHaveLength(1)
})

it('on macOS, lays a panel over System Settings for a permission that was refused, until it is given', async () => {
  const HELPER = 'Kiroa system audio helper'
  const home = signedInHome(backend)
  const contents = join(home, 'Kiroa.app', 'Contents')
  mkdirSync(join(contents, 'Resources'), { recursive: true })
  copyFileSync('build/app-icons/midnight.png', join(contents, 'Resources', 'icon.png'))
  // The app runs from a copy of the program that runs this test, in folders laid out like a macOS
  // bundle.
  copyFileSync(process.execPath, join(contents, 'Kiroa'))
  onTestFinished(() => rmSync(contents, { recursive: true }))
  const environment = { KIROA_HOST_PLATFORM: 'darwin', KIROA_PERMISSIONS: '{"screenRecording":"denied","screenCapture":"denied"}' }
  const { app, page } = await start({ home, executable: join(contents, 'Kiroa'), environment })
  // Plays the part of System Settings: the file tells the app where that window lies and whether
  // it is in front, and each call replaces what the last one said.
  const putSettings = (x: number, width: number, isActive = true): void =>
    writeFileSync(join(app.userData, 'system-settings-window.json'), JSON.stringify({ x, y: 50, width, height: 600, isActive }))
  const bounds = () => expect.poll(() => floatingBounds(HELPER))

  putSettings(100, 1000)
  await page.evaluate(() => window.desktopBridge.settings.requestScreenRecordingPermission())
  // Settings reaches from 100 to 1100, so its middle is 600, and a panel of 530 from 335 has the
  // same middle. Settings ends at 650 and the panel at 550 + 86 = 636, which leaves 14 pixels
  // below it.
  await bounds().toEqual({ x: 335, y: 550, width: 530, height: 86 })
  const panel = await app.smallPage('system-audio-overlay')
  await panel.getByRole('button', { name: 'Drag Kiroa into the System Audio Recording application list' }).waitFor()
  expect(await accessibilityFaults(panel, 'The permission helper')).toEqual([])
  // Once Settings is no longer in front, the panel has to go, though the window has not moved.
  putSettings(100, 1000, false)
  await bounds().toBeUndefined()
  putSettings(100, 300)
  // The middle is now 100 + 150 = 250. The panel keeps a width of 360, from 70 to 430, and so
  // stands out by 30 on either side of the narrow window.
  await bounds().toEqual({ x: 70, y: 550, width: 360, height: 86 })
  await pointAt(HELPER, panel.getByRole('button', { name: 'Dismiss helper' }))
  xdotool('click', 1)
  await eventually(() => panel.isClosed())

  await page.evaluate(() => window.desktopBridge.settings.requestScreenRecordingPermission())
  const nextPanel = await app.smallPage('system-audio-overlay')
  await bounds().toBeDefined()
  // With the main window closed beforehand, its return at the end can only follow from the drag.
  closeWindow(TITLE)
  await eventually(() => !windowTitles().includes(TITLE))
  await pointAt(HELPER, nextPanel.getByRole('button', { name: 'Drag Kiroa' }))
  xdotool('mousedown', 1, 'mousemove_relative', 10, 0, 'mousemove_relative', 10, 0)
  // The button is let go even if the panel stays, or it would remain pressed for whatever uses the
  // mouse next.
  await eventually(() => nextPanel.isClosed()).finally(() => xdotool('mouseup', 1))
  await eventually(() => windowTitles().includes(TITLE) && xdotool('getwindowfocus', 'getwindowname') === TITLE)
})
