import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
let app: RunningApp
let page: Page

beforeAll(async () => {
  app = new RunningApp({ home: signedInHome(backend), environment: { ...addressesOf(backend), ...sound.environment } })
  page = await app.mainPage()
  await openHomePage(page)
})
afterAll(async () => {
  await app.quit()
  await Promise.all([backend.close(), sound.stop()])
})

const isRecording = () => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording)
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const titlesAtBackend = () =>
  backend.records
    .of('meeting')
    .all()
    .map(({ title }) => title)

it('says that a new note is not recorded, records it after a late answer, and offers another start when none comes', async () => {
  backend.requestTrouble.misbehave({ _create_adhoc: 'silence' })
  await press('New note')
  await page.getByText('Kiroa is not answering').waitFor()
  backend.requestTrouble.misbehave()
  await eventually(isRecording)
  await page.getByText('Nothing is being recorded').waitFor({ state: 'hidden' })
  await press('Stop')

  await page.evaluate(() => void (location.hash = '/events'))
  backend.requestTrouble.misbehave({ _create_adhoc: 'silence' })
  await press('New note')
  await page.getByRole('button', { name: 'Start meeting' }).waitFor()
  backend.requestTrouble.misbehave()
  expect(await isRecording()).toBe(false)
  await press('Start meeting')
  await eventually(isRecording)
})

it('saves a title after one whose answer never came', async () => {
  const title = page.getByTestId('meeting-title-input')
  const meetingId = /meetings\/([^?]+)/.exec(page.url())![1]!
  backend.requestTrouble.misbehave({ [`/meetings/${meetingId}`]: 'silence' })
  await title.fill('Lost')
  await title.press('Enter')
  await page.getByText('Failed to update title').waitFor()
  await title.fill('Kept')
  await title.press('Enter')
  backend.requestTrouble.misbehave()
  await expect.poll(titlesAtBackend).toContain('Kept')
})
