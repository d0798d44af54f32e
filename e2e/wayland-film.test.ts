import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest'
import { FilmedMeeting } from './support/video/filmed-meeting.ts'
import { offsetsIn } from './support/video/flashes-and-tones.ts'
import { FlashingWindow } from './support/video/flashing-window.ts'
import { pointer, portal, SCREEN, sound } from './support/wayland-display.ts'

/** Without a graphics card, this desktop itself shows a change late when the machine is busy. The film is of what it shows. */
const IN_STEP_WITH_DESKTOP = expect.toSatisfy((offsetMs: number) => offsetMs >= -60 && offsetMs <= 900)

const meeting = await FilmedMeeting.prepare(sound)
beforeAll(() => meeting.startApp())
afterAll(() => meeting.end())

it('films what the desktop’s user shares, in step with the sound, until they stop that there', async () => {
  const { page } = meeting
  await meeting.record('Prices')
  const picker = await meeting.select('Any window')
  const start = picker.getByRole('button', { name: 'Start recording', disabled: false })
  // A click of the testing library would bring the app before the other window.
  const press = () => start.evaluate((button: HTMLElement) => button.click())
  portal.answer = 'cancel'
  await press()
  await expect.poll(() => portal.questions).toEqual(['window'])
  await start.waitFor()

  portal.answer = 'share, but broken'
  await press()
  await page.getByText('Your desktop has sent no picture.').waitFor()
  await meeting.dockButton('Video recording failed').click()

  await picker.getByRole('button', { name: 'Full screen' }).click()
  await meeting.select('Entire screen')
  const window = await FlashingWindow.open(sound, SCREEN)
  onTestFinished(() => window.close())
  portal.answer = 'share'
  await press()
  await expect.poll(() => portal.questions).toEqual(['window', 'window', 'screen'])
  // The desktop has a picture for the film when something changes.
  await expect.poll(() => pointer.move({ x: Math.random() * 100, y: 100 }).then(() => picker.isVisible())).toBe(false)
  await meeting.hearsSpeakers()
  await meeting.flash(window)
  await portal.stopSharing()
  await page.getByText('Your desktop has stopped sharing.').waitFor()
  await meeting.dockButton('Stop').click()
  expect(offsetsIn(await meeting.exported())).toEqual([IN_STEP_WITH_DESKTOP])
  // The browser, which asks its user nothing here, gives the page no more than that.
  expect(await page.evaluate(() => navigator.mediaDevices.getUserMedia({ audio: true }).catch(({ name }) => name))).toBe('NotAllowedError')
})
