import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { windowId } from './support/desktop.ts'
import { xdotool } from './support/floating-windows.ts'
import { FilmedMeeting } from './support/video/filmed-meeting.ts'
import { IN_STEP, offsetsIn } from './support/video/flashes-and-tones.ts'
import { FlashingWindow } from './support/video/flashing-window.ts'
import { portal, sound } from './support/wayland-display.ts'

const meeting = await FilmedMeeting.prepare(sound)
beforeAll(() => meeting.startApp())
afterAll(() => meeting.end())

it('films what the desktop’s user shares, in step with the sound, until they stop that there', async () => {
  const { page } = meeting
  await meeting.record('Prices')
  const picker = await meeting.select('Any window')
  const start = picker.getByRole('button', { name: 'Start recording', disabled: false })
  // The desktop shares the window that has the keyboard, and a click of the testing library would take that to the app.
  const press = () => start.evaluate((button: HTMLElement) => button.click())
  const window = await FlashingWindow.open(sound)
  onTestFinished(() => window.close())
  xdotool('windowactivate', '--sync', windowId(FlashingWindow.TITLE))
  portal.answer = 'cancel'
  await press()
  await expect.poll(() => portal.questions).toEqual(['window'])
  await start.waitFor()

  portal.answer = 'share'
  await press()
  await picker.waitFor({ state: 'detached' })
  await meeting.hearsSpeakers()
  await meeting.flash(window)
  await portal.stopSharing()
  await page.getByText('Your desktop has stopped sharing.').waitFor()

  await meeting.dockButton('Video recording failed').click()
  await picker.getByRole('button', { name: 'Full screen' }).click()
  await meeting.select('Entire screen')
  await press()
  await picker.waitFor({ state: 'detached' })
  expect(portal.questions).toEqual(['window', 'window', 'screen'])
  await meeting.dockButton('Stop').click()
  expect(offsetsIn(await meeting.exported())).toEqual([IN_STEP])
  // The browser, which asks its user nothing here, gives the page no more than that.
  expect(await page.evaluate(() => navigator.mediaDevices.getUserMedia({ audio: true }).catch(({ name }) => name))).toBe('NotAllowedError')
})
