import type { Page } from 'playwright-core'
import { afterAll, expect, it, onTestFailed, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from './support/environment-of.ts'
import { NetworkCable } from './support/network-cable.ts'
import { openHomePage } from './support/open-home-page.ts'
import { descendants } from './support/processes.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

const SECOND = 1000
const RESUME_LIMIT_MS = 60 * SECOND

const backend = await startBackend()
const sound = await VirtualSound.start()
const cable = await NetworkCable.to(backend)
afterAll(async () => {
  cable.pullOut()
  await Promise.all([backend.close(), sound.stop()])
})

const sessions = () => backend.records.of('local_session').all()
const pause = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration))

/** Makes a meeting app take the microphone. It loses it with the device, as any program does. */
const joinCall = () => sound.runApp('zoom', 'records', 'microphone')

/** A recording whose user never touches the app again. */
class LongCall {
  readonly app = new RunningApp({ home: signedInHome(backend), environment: { ...addressesOf(cable), ...sound.environment } })
  page!: Page

  /** Its start already meets an outage. */
  async begin(): Promise<void> {
    this.page = await this.app.mainPage()
    await openHomePage(this.page)
    cable.pullOut()
    await this.page.getByRole('button', { name: 'New note', exact: true }).click()
    await this.page.getByText('The recording starts as soon as it does').first().waitFor()
    await cable.plugIn()
    await this.isRecorded()
  }

  async isRecorded(): Promise<void> {
    const diagnostics = () => this.page.evaluate(() => window.desktopBridge.recording.getDiagnostics())
    await eventually(async () => {
      const { captureActive, audioCapture, streamId } = await diagnostics()
      return captureActive && streamId && audioCapture?.systemAudio.flowing
    }, RESUME_LIMIT_MS)
  }

  async isInterrupted(): Promise<void> {
    await this.page.getByText('It goes on by itself when').waitFor({ timeout: RESUME_LIMIT_MS })
  }

  /** Says a sentence, and waits until the backend has it. */
  async say(sentence: string): Promise<void> {
    await sound.say(sentence, 'room')
    await eventually(() => this.saved.some((text) => reads(text, sentence)))
  }

  get saved(): string[] {
    return transcriptOf(backend.records, sessions()[0]!.meeting_id).map(({ text }) => text)
  }
}

it('goes on by itself in the same meeting, whatever passes, and saves each sentence once', async () => {
  const call = new LongCall()
  onTestFailed(() => call.app.crash())
  await joinCall()
  await call.begin()
  await call.say('I will send you the contract.')

  cable.pullOut()
  await pause(40 * SECOND)
  await call.isInterrupted()
  await cable.plugIn()
  await call.isRecorded()
  await call.say('That is a very good question.')

  await sound.restart()
  await joinCall()
  await call.isInterrupted()
  await call.isRecorded()
  await call.say('Can you tell me more?')

  const plugIn = await sound.unplugMicrophone()
  await pause(20 * SECOND)
  await call.isInterrupted()
  await plugIn()
  await joinCall()
  await call.isRecorded()
  await call.say('We have twenty people.')

  vi.spyOn(backend.signIns, 'identify').mockReturnValueOnce({ refusal: 'invalid_authentication' })
  await call.page.evaluate((url) => window.desktopBridge.apiFetch({ url, headers: {} }), `${cable.origin}/api/desktop-bff/session`)
  await call.app.says('did not when asked again')
  await call.say('Please call me on Monday.')

  const processes = [call.app.pid, ...descendants(call.app.pid).map(({ pid }) => pid)]
  for (const pid of processes) process.kill(pid, 'SIGSTOP')
  await pause(30 * SECOND)
  cable.pullOut()
  for (const pid of processes) process.kill(pid, 'SIGCONT')
  await pause(10 * SECOND)
  await cable.plugIn()
  await call.isRecorded()
  await call.say('Let us meet again next week.')

  expect(call.saved).toHaveLength(6)
  expect(new Set(sessions().map(({ meeting_id }) => meeting_id)).size).toBe(1)
  expect(await call.app.quit()).toBe(0)
})
