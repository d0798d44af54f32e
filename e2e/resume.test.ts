import type { Page } from 'playwright-core'
import { expect, it, vi, type TestContext } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend, type Backend } from '../backend/start-backend.ts'
import { addressesOf } from './support/environment-of.ts'
import { NetworkCable } from './support/network-cable.ts'
import { noteAtBackend } from './support/note-at-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { descendants } from './support/processes.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { misdatedMs, reads } from './support/spoken-text.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND

const pause = (duration: number) => new Promise((resolve) => setTimeout(resolve, duration))

/** A call whose user types now and then, and never helps the recording. It has a backend, a network and a sound server of its own. */
class LongCall {
  readonly backend: Backend
  readonly sound: VirtualSound
  readonly cable: NetworkCable
  readonly app: RunningApp
  readonly page: Page
  #notes = ''
  readonly #said: string[] = []

  private constructor(parts: Pick<LongCall, 'backend' | 'sound' | 'cable' | 'app' | 'page'>) {
    ;({ backend: this.backend, sound: this.sound, cable: this.cable, app: this.app, page: this.page } = parts)
  }

  static async join({ onTestFinished }: TestContext): Promise<LongCall> {
    const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
    const cable = await NetworkCable.to(backend)
    const app = new RunningApp({ home: signedInHome(backend), environment: { ...addressesOf(cable), ...sound.environment } })
    onTestFinished(async () => {
      await app.crash()
      cable.pullOut()
      await Promise.all([backend.close(), sound.stop()])
    })
    const call = new LongCall({ backend, sound, cable, app, page: await app.mainPage() })
    await call.takeMicrophone()
    await openHomePage(call.page)
    return call
  }

  /** Makes the meeting app take it. It loses it with the device, as any program does. */
  async takeMicrophone(): Promise<void> {
    await this.sound.runApp('zoom', 'records', 'microphone')
  }

  async begin(): Promise<void> {
    await this.page.getByRole('button', { name: 'New note', exact: true }).click()
  }

  async isRecorded(): Promise<void> {
    const diagnostics = () => this.page.evaluate(() => window.desktopBridge.recording.getDiagnostics())
    await eventually(async () => {
      const { captureActive, audioCapture, streamId } = await diagnostics()
      return captureActive && streamId && audioCapture?.systemAudio.flowing
    })
  }

  async isInterrupted(): Promise<void> {
    await this.page.getByText('It goes on by itself when').waitFor()
  }

  /** Says a sentence, and waits until the backend has everything that was said: each sentence once, in their order, and this at its time. */
  async say(sentence: string): Promise<void> {
    const from = Date.now()
    await this.speak(sentence)
    const to = Date.now()
    await eventually(() => this.saved.length === this.#said.length && this.saved.every((text, index) => reads(text, this.#said[index]!)))
    const { start_timestamp, duration_ms } = transcriptOf(this.backend.records, this.#meetingId).at(-1)!
    const wrongMs = misdatedMs({ from, to }, Date.parse(start_timestamp), duration_ms)
    if (wrongMs > 3000) throw new Error(`"${sentence}" is dated wrong by ${wrongMs} ms`)
  }

  async speak(sentence: string): Promise<void> {
    this.#said.push(sentence)
    await this.sound.say(sentence, 'room')
  }

  async write(text: string): Promise<void> {
    this.#notes += text
    await this.page.keyboard.type(text)
  }

  /** In the order of their times. */
  get saved(): string[] {
    return transcriptOf(this.backend.records, this.#meetingId).map(({ text }) => text)
  }

  /** What was said and typed is in one meeting, and once on the screen. */
  async isWhole(): Promise<void> {
    const { backend, page } = this
    await eventually(() => this.#meetingIds.length === 1)
    await eventually(() => noteAtBackend(backend, this.#meetingId).trim() === this.#notes)
    await eventually(async () => (await page.locator('.ProseMirror:visible').innerText()).trim() === this.#notes)
    await page.getByRole('button', { name: 'Expand recording widget' }).click()
    for (const text of this.saved) await eventually(async () => (await page.getByText(text, { exact: true }).count()) === 1)
  }

  get #meetingId(): string {
    return this.#meetingIds[0]!
  }

  /** Of those that were recorded. */
  get #meetingIds(): string[] {
    const sessions = this.backend.records.of('local_session').all()
    return [...new Set(sessions.map(({ meeting_id }) => meeting_id))]
  }
}

/** Holds every process of the app and its browser still, until the answered function is called. */
function fallAsleep({ pid: app }: RunningApp): () => void {
  const asleep = new Set<number>()
  const signal = (pid: number, name: 'SIGSTOP' | 'SIGCONT') => {
    try {
      process.kill(pid, name)
    } catch {
      // It has ended by itself.
    }
  }
  const awake = () => [app, ...descendants(app).map(({ pid }) => pid)].filter((pid) => !asleep.has(pid))
  // Some may have started others meanwhile.
  for (let pids = awake(); pids.length > 0; pids = awake()) {
    for (const pid of pids) {
      asleep.add(pid)
      signal(pid, 'SIGSTOP')
    }
  }
  return () => asleep.forEach((pid) => signal(pid, 'SIGCONT'))
}

it.concurrent('goes on by itself in the same meeting, whatever passes', async (context) => {
  const call = await LongCall.join(context)
  const { cable, sound } = call
  cable.pullOut()
  await call.begin()
  await call.page.getByText('The recording starts as soon as it does').first().waitFor()
  await cable.plugIn()
  await call.isRecorded()
  await call.say('I will send you the contract.')

  // What is said meanwhile is written down when the network is back.
  cable.pullOut()
  await call.speak('That is a very good question.')
  await pause(20 * SECOND)
  await cable.plugIn()
  await call.say('Let us meet again next week.')

  await sound.restart()
  await call.takeMicrophone()
  await call.isInterrupted()
  await call.isRecorded()
  await call.say('Can you tell me more?')

  const plugIn = await sound.unplugMicrophone()
  await pause(20 * SECOND)
  await call.isInterrupted()
  await plugIn()
  await call.takeMicrophone()
  await call.isRecorded()
  await call.say('We have twenty people.')

  vi.spyOn(call.backend.signIns, 'identify').mockReturnValueOnce({ refusal: 'invalid_authentication' })
  await call.page.evaluate((url) => window.desktopBridge.apiFetch({ url, headers: {} }), `${cable.origin}/api/desktop-bff/session`)
  await call.app.says('did not when asked again')
  await call.say('Please call me on Monday.')

  await call.isWhole()
  expect(await call.app.quit()).toBe(0)
})

it.concurrent('keeps notes and speech through three minutes without the network', async (context) => {
  const call = await LongCall.join(context)
  await call.begin()
  await call.isRecorded()
  await call.write('They plan on paper.')
  await call.say('I will send you the contract.')
  // The next sentence is finished, but its saving gets lost on the way.
  call.backend.requestTrouble.misbehave({ _attach_text: 'loss' })
  await call.speak('That is a very good question.')
  await eventually(() => call.backend.requestTrouble.count > 0)

  call.cable.pullOut()
  call.backend.requestTrouble.misbehave()
  for (const text of [' It takes a day.', ' Every week.', ' Marcus decides.']) {
    await call.write(text)
    await pause(MINUTE)
  }
  await call.isInterrupted()
  await call.cable.plugIn()
  await call.isRecorded()
  await call.say('We have twenty people.')

  await call.isWhole()
  expect(await call.app.quit()).toBe(0)
})

it.concurrent('goes on after two minutes of sleep, with the network ten seconds late', async (context) => {
  const call = await LongCall.join(context)
  await call.begin()
  await call.isRecorded()
  await call.write('They plan on paper.')
  await call.say('I will send you the contract.')

  const wakeUp = fallAsleep(call.app)
  await pause(2 * MINUTE)
  call.cable.pullOut()
  wakeUp()
  await call.write(' Marcus decides.')
  await pause(10 * SECOND)
  await call.cable.plugIn()
  await call.isRecorded()
  await call.say('Let us meet again next week.')

  await call.isWhole()
  expect(await call.app.quit()).toBe(0)
})
