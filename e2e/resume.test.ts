/*
 * Holds long calls in real time and checks that every sentence and note arrives once, in one
 * meeting, whatever is taken away meanwhile. `LongCall` sets up a backend, a sound server, two
 * network cables and the app, and remembers what was spoken and typed as the expected result. The
 * tests pull cables, restart the sound server, unplug the microphone or freeze the app, and then
 * compare the backend and the screen with that memory. Speech and typing therefore have to go
 * through its methods. The tests run concurrently, which works because each joins a call of its
 * own.
 */
import type { Page } from 'playwright-core'
import { expect, it, vi, type TestContext } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend, type Backend } from '../backend/start-backend.ts'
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
  /** The way to the transcription gateway, which has its own host. */
  readonly gatewayCable: NetworkCable
  readonly app: RunningApp
  readonly page: Page
  /** Ends the meeting app, which otherwise takes the microphone again when that is back. */
  hangUp = () => {}
  #notes = ''
  /**
   * The expected transcript, in spoken order. `from` and `to` are the clock times around the
   * speaking, and `to` stays at infinity for a sentence that was said ahead of the recording.
   */
  readonly #said: { sentence: string; from: number; to: number }[] = []

  private constructor(parts: Pick<LongCall, 'backend' | 'sound' | 'cable' | 'gatewayCable' | 'app' | 'page'>) {
    ;({ backend: this.backend, sound: this.sound, cable: this.cable, gatewayCable: this.gatewayCable } = parts)
    ;({ app: this.app, page: this.page } = parts)
  }

  static async join({ onTestFinished }: TestContext): Promise<LongCall> {
    const [backend, sound] = await Promise.all([startBackend(), VirtualSound.start()])
    // Both cables lead to the same backend, but the app is given a different address for each, so
    // the gateway can vanish while other requests still get through.
    const [cable, gatewayCable] = await Promise.all([NetworkCable.to(backend), NetworkCable.to(backend)])
    const addresses = { KIROA_WEBAPP_URL: cable.origin, KIROA_REALTIME_HOST: new URL(gatewayCable.origin).host }
    const app = new RunningApp({ home: signedInHome(backend), environment: { ...addresses, ...sound.environment } })
    // Registered before the wait for the main page, so a failed start is cleaned up as well. It
    // comes from the test's own context, because Vitest cannot tell concurrent tests apart through
    // the global hook. The app goes first, then its network, then the servers behind it.
    onTestFinished(async () => {
      await app.crash()
      for (const each of [cable, gatewayCable]) each.pullOut()
      await Promise.all([backend.close(), sound.stop()])
    })
    const call = new LongCall({ backend, sound, cable, gatewayCable, app, page: await app.mainPage() })
    await call.takeMicrophone()
    await openHomePage(call.page)
    return call
  }

  /** Makes the meeting app take it. It loses it with the device, as any program does. */
  async takeMicrophone(): Promise<void> {
    this.hangUp = await this.sound.runApp('zoom', 'records', 'microphone')
  }

  async begin(): Promise<void> {
    await this.page.getByRole('button', { name: 'New note', exact: true }).click()
  }

  async isRecorded(): Promise<void> {
    const diagnostics = () => this.page.evaluate(() => window.desktopBridge.recording.getDiagnostics())
    // A running capture is not enough: there must also be a stream to the gateway, and sound from
    // the system must be flowing.
    await eventually(async () => {
      const { captureActive, audioCapture, streamId } = await diagnostics()
      return captureActive && streamId && audioCapture?.systemAudio.flowing
    })
  }

  async isInterrupted(): Promise<void> {
    await this.page.getByText('It goes on by itself when').waitFor()
  }

  /** Says a sentence, and waits until the backend has everything that was said. */
  async say(sentence: string): Promise<void> {
    await this.speak(sentence)
    await this.isSaved()
  }

  /** Each sentence once, in their order, and at its time. */
  async isSaved(): Promise<void> {
    // Waits for equal numbers first, so a duplicate fails as surely as a gap, and then compares
    // pairwise. The times are checked only afterwards and only once, since waiting would not
    // correct a wrong date. Up to 3000 ms of deviation passes.
    await eventually(
      () => this.saved.length === this.#said.length && this.saved.every((text, index) => reads(text, this.#said[index]!.sentence))
    )
    for (const [index, { start_timestamp, duration_ms }] of transcriptOf(this.backend.records, this.#meetingId).entries()) {
      const said = this.#said[index]!
      const wrongMs = misdatedMs(said, Date.parse(start_timestamp), duration_ms)
      if (wrongMs > 3000) throw new Error(`"${said.sentence}" is dated wrong by ${wrongMs} ms`)
    }
  }

  async speak(sentence: string): Promise<void> {
    await this.speakAhead(sentence)
    // Closes the entry that `speakAhead` has just added. Two sentences spoken at the same time
    // would mix up their ends, so they have to follow one another.
    this.#said.at(-1)!.to = Date.now()
  }

  /** What is said before the recording could begin is dated to its beginning. */
  async speakAhead(sentence: string): Promise<void> {
    this.#said.push({ sentence, from: Date.now(), to: Infinity })
    await this.sound.say(sentence, 'room')
  }

  pullOutCables(): void {
    for (const cable of [this.cable, this.gatewayCable]) cable.pullOut()
  }

  async plugInCables(): Promise<void> {
    for (const cable of [this.cable, this.gatewayCable]) await cable.plugIn()
  }

  async write(text: string): Promise<void> {
    // Texts are joined as they are, so every later one brings its own leading space: "They plan on
    // paper." and " Marcus decides." make one line.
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
    // One meeting has to come first, because everything below looks only at the first meeting's
    // id.
    await eventually(() => this.#meetingIds.length === 1)
    await eventually(() => noteAtBackend(backend, this.#meetingId).trim() === this.#notes)
    await eventually(async () => (await page.locator('.ProseMirror:visible').innerText()).trim() === this.#notes)
    await page.getByRole('button', { name: 'Expand recording widget' }).click()
    // Exactly one match is asked for, so a sentence that is shown twice fails like a missing one.
    for (const text of this.saved) await eventually(async () => (await page.getByText(text, { exact: true }).count()) === 1)
  }

  get #meetingId(): string {
    return this.#meetingIds[0]!
  }

  /** Of those that were recorded. */
  get #meetingIds(): string[] {
    const sessions = this.backend.records.of('local_session').all()
    // An interrupted recording can leave several sessions. Three sessions of one meeting give one
    // id here, and a second id means that the recording went astray.
    return [...new Set(sessions.map(({ meeting_id }) => meeting_id))]
  }
}

/** Holds every process of the app and its browser still, until the answered function is called. */
function fallAsleep({ pid: app }: RunningApp): () => void {
  // Holds each process id that was handled, even if the process had already ended, so the loop
  // below does not come back to it.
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
  call.pullOutCables()
  await call.begin()
  await call.page.getByText('The recording has no connection yet').first().waitFor()
  await call.speakAhead('We would like to see the price.')
  await call.plugInCables()
  await call.isRecorded()
  await call.say('I will send you the contract.')

  // What is said meanwhile is written down when the network is back.
  call.pullOutCables()
  // `speak` instead of `say`, which would wait for a save that cannot happen without the network.
  await call.speak('That is a very good question.')
  await pause(20 * SECOND)
  await call.plugInCables()
  await call.say('Let us meet again next week.')

  // The restart takes the microphone from the meeting app too, so that app has to be started
  // again. Nobody presses a button in between: the recording must return by itself.
  await sound.restart()
  await call.takeMicrophone()
  await call.isInterrupted()
  await call.isRecorded()
  await call.say('Can you tell me more?')

  const plugIn = await sound.unplugMicrophone()
  await pause(20 * SECOND)
  await call.isInterrupted()
  // Hangs up before the microphone is back. In the other order the call would still be there and
  // the recording could go on by itself, as it did above.
  call.hangUp()
  await plugIn()
  // Without the call, what is said now is none of the meeting's business.
  await call.page.getByText('Resume to keep recording').waitFor()
  await call.takeMicrophone()
  await call.page.getByRole('button', { name: 'Resume', exact: true }).click()
  await call.isRecorded()
  await call.say('We have twenty people.')

  // Only the next identification is refused. The request below meets that refusal, the app's log
  // shows that asking again helped, and the following sentence shows that the recording went on.
  vi.spyOn(call.backend.signIns, 'identify').mockReturnValueOnce({ refusal: 'invalid_authentication' })
  await call.page.evaluate((url) => window.desktopBridge.apiFetch({ url, headers: {} }), `${cable.origin}/api/desktop-bff/session`)
  await call.app.says('did not when asked again')
  await call.say('Please call me on Monday.')

  await call.isWhole()
  expect(await call.app.quit()).toBe(0)
})

it.concurrent('loses no word and no note in four minutes without the network', async (context) => {
  const call = await LongCall.join(context)
  await call.begin()
  await call.isRecorded()
  await call.write('They plan on paper.')
  await call.say('I will send you the contract.')
  // The next sentence is finished, but its saving gets lost on the way.
  call.backend.requestTrouble.misbehave({ _attach_text: 'loss' })
  await call.speak('That is a very good question.')
  // Waits until one save has really been lost. The cables come out before the trouble ends, so no
  // retry can slip through to a healthy backend in between.
  await eventually(() => call.backend.requestTrouble.count > 0)

  call.pullOutCables()
  call.backend.requestTrouble.misbehave()
  for (const [text, sentence] of [
    [' It takes a day.', 'Can you tell me more?'],
    [' Every week.', 'Let us meet again next week.'],
    [' Marcus decides.', 'Please call me on Monday.'],
    [' In May.', 'We would like to see the price.']
  ] as const) {
    await call.write(text)
    await call.speak(sentence)
    // Four rounds of one minute each make up the four minutes.
    await pause(MINUTE)
  }
  await call.plugInCables()
  await call.say('We have twenty people.')

  await call.isWhole()
  expect(await call.app.quit()).toBe(0)
})

it.concurrent(
  'loses no word while the gateway is away, nor after two minutes of sleep with the network ten seconds late',
  async (context) => {
    const call = await LongCall.join(context)
    // Only the gateway is away here; the rest of the backend stays within reach.
    call.gatewayCable.pullOut()
    await call.begin()
    await call.page.getByText('Transcription has no connection').waitFor()
    await call.speak('We would like to see the price.')
    await pause(10 * SECOND)
    await call.gatewayCable.plugIn()
    await call.isRecorded()
    await call.write('They plan on paper.')
    await call.say('I will send you the contract.')

    call.gatewayCable.pullOut()
    await call.speak('That is a very good question.')
    await pause(40 * SECOND)
    await call.speak('Can you tell me more?')
    await pause(40 * SECOND)
    await call.gatewayCable.plugIn()
    await call.say('We have twenty people.')

    const wakeUp = fallAsleep(call.app)
    await pause(2 * MINUTE)
    // Pulled while the app is still frozen, so it wakes up without a network and gets it back ten
    // seconds later.
    call.pullOutCables()
    wakeUp()
    await call.write(' Marcus decides.')
    await pause(10 * SECOND)
    await call.plugInCables()
    await call.say('Let us meet again next week.')
    await call.isWhole()

    call.gatewayCable.pullOut()
    await call.speak('Please call me on Monday.')
    // Stopped while the last sentence has not been transcribed. It must still reach the backend
    // once the gateway returns, although the recording is over by then.
    await call.page.getByRole('button', { name: 'Stop', exact: true }).click()
    await call.page.getByText('What was said is kept').waitFor()
    await call.gatewayCable.plugIn()
    await call.isSaved()
    expect(await call.app.quit()).toBe(0)
  }
)
