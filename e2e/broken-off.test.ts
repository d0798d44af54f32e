/*
 * Runs the app twice over one home folder: the first run quits in the middle of a recording whose
 * text the backend refuses, and the second has to show that meeting as interrupted and carry it
 * on. Backend, virtual sound and home folder are shared by both runs. The refusals must begin
 * before the sentence is spoken and end before the second start, or there would be nothing left
 * over for that start to deliver.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))
const sessions = () => backend.records.of('local_session').all()

it('marks the meeting that a quit has broken off on the home page, from where one click leads to "Resume"', async () => {
  const home = signedInHome(backend)
  const start = async (): Promise<[RunningApp, Page]> => {
    const app = new RunningApp({ home, environment: { ...addressesOf(backend), ...sound.environment } })
    const page = await app.mainPage()
    await openHomePage(page)
    return [app, page]
  }
  const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
  const isRecorded = (page: Page) =>
    eventually(() => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording))

  const [first, firstPage] = await start()
  await press(firstPage, 'New note')
  await isRecorded(firstPage)
  backend.requestTrouble.misbehave({ _attach_text: { status: 503 } })
  await sound.say('I will send you the contract.', 'room')
  // Quitting earlier could come before the words had been sent at all; the wait makes sure that a
  // request has met the trouble first.
  await eventually(() => backend.requestTrouble.count > 0)
  expect(await first.quit()).toBe(0)
  backend.requestTrouble.misbehave()

  const [second, page] = await start()
  // A locator is looked up anew at each use, so this one finds the row after the refresh and also
  // serves for the count of zero at the end.
  const brokenOff = page.getByRole('listitem').filter({ hasText: 'Interrupted — review' })
  await brokenOff.waitFor()
  // The last words come with this start, and end the session.
  await eventually(() => sessions().every(({ status }) => status === 'COMPLETED'))
  await page.getByRole('button', { name: 'Refresh meetings' }).click()
  await brokenOff.getByRole('button').first().click()
  await press(page, 'Resume')
  await isRecorded(page)
  // Sessions of one meeting fall together in the set: two sessions with the same meeting_id give
  // 1, while a resumption that opened a meeting of its own would give 2.
  expect(new Set(sessions().map(({ meeting_id }) => meeting_id)).size).toBe(1)

  await openHomePage(page)
  await page.getByRole('button', { name: /^Stop recording/ }).click()
  await eventually(() => sessions().every(({ status }) => status === 'COMPLETED'))
  // Any session would do here, since the set above has shown that they share one meeting.
  await page.getByTestId(`meeting-row-${sessions()[0]!.meeting_id}`).waitFor()
  expect(await brokenOff.count()).toBe(0)
  expect(await second.quit()).toBe(0)
})
