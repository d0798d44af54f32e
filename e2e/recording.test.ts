/*
 * Records calls through a virtual sound server and checks what the app writes down and when it
 * holds the microphone. Sentences are played into the room or the speakers, the app streams them
 * to the test backend, and `ListeningPage` collects the transcripts and events that reach the
 * page. The tests compare those lists with what was said, across a broken connection, a crash and
 * a restart. Listening has to begin before recording, or early events are missed. Backend and
 * sound server are shared by the tests, so each test has to let go of the microphone before it
 * ends.
 */
import type { Page } from 'playwright-core'
import { afterAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from './support/environment-of.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))

/**
 * Both runs of the first test use this home, which is how the second finds what the first kept.
 * The other test makes one of its own.
 */
const home = signedInHome(backend)
const environment = { ...addressesOf(backend), ...sound.environment }

/** What a page hears of its recordings. */
class ListeningPage {
  readonly finals: { id: string; text: string; isHost: boolean }[] = []
  readonly events: string[] = []
  readonly #page: Page

  constructor(page: Page) {
    this.#page = page
  }

  /**
   * Functions exposed by Playwright outlive a reload, but the listeners set up inside `evaluate`
   * belong to the current document. `signalReady` comes last, when all three listeners are in
   * place.
   */
  async listen(): Promise<void> {
    await this.#page.exposeFunction('noteFinal', (final: ListeningPage['finals'][number]) => void this.finals.push(final))
    await this.#page.exposeFunction('noteEvent', (event: string) => void this.events.push(event))
    await this.#page.evaluate(() => {
      const { recording, signalReady } = window.desktopBridge
      const { noteFinal, noteEvent } = window as unknown as Record<string, (what: unknown) => void>
      recording.onRealtimeTranscript(({ segment, isPartial }) => {
        if (!isPartial) noteFinal!(segment)
      })
      recording.onRecordingStarted(({ sessionId }) => noteEvent!(`started ${sessionId}`))
      recording.onRecordingReconnecting(() => noteEvent!('reconnecting'))
      recording.onRecordingEnded(() => noteEvent!('ended'))
      signalReady()
    })
  }

  /** Answers when both sides of the call are heard. */
  async record(sessionId: string): Promise<void> {
    const answer = await this.#page.evaluate(
      (id) => window.desktopBridge.recording.startRecording(null, 'adhoc', undefined, undefined, id),
      sessionId
    )
    if (!answer.success) throw new Error(answer.error)
    // The count starts anew with each recording: session-2 has to reach one stream again, although
    // session-1 had opened two.
    await this.hearsBothSides(1)
  }

  /** The stream is so many'th of the recording. */
  async hearsBothSides(stream: number): Promise<void> {
    // The number has to match exactly. One reconnection too many makes this time out, just as a
    // missing one does.
    await eventually(async () => {
      const { openedStreamIds, audioCapture } = await this.#page.evaluate(() => window.desktopBridge.recording.getDiagnostics())
      return openedStreamIds.length === stream && audioCapture?.systemAudio.flowing
    })
  }

  async hasRead(spoken: string, isHost: boolean): Promise<void> {
    await eventually(() => this.finals.some((final) => final.isHost === isHost && reads(final.text, spoken)))
  }
}

/**
 * Compares by content, through the JSON text as the map's key. A map keeps the place of a key's
 * first appearance, so A, B, A becomes A, B and the order can still be compared.
 */
function eachOnce<Final>(finals: Final[]): Final[] {
  return [...new Map(finals.map((final) => [JSON.stringify(final), final])).values()]
}

it('writes down what both sides say, though the connection breaks, and keeps it when the app crashes', async () => {
  const app = new RunningApp({ home, environment })
  const page = await app.mainPage()
  const call = new ListeningPage(page)
  await call.listen()
  await call.record('session-1')
  await Promise.all([
    sound.say('I will send you the contract on Monday morning.', 'room'),
    sound.say('We would like to see the price for twenty people.', 'speakers', 'kal16')
  ])
  await call.hasRead('I will send you the contract on Monday morning.', true)
  await call.hasRead('We would like to see the price for twenty people.', false)

  // Dropping the connection makes the app open a second stream, which the next line waits for
  // before anything more is said.
  backend.gateway.misbehave({ now: { kind: 'drop' } })
  await call.hearsBothSides(2)
  await sound.say('Can you tell me more about the security of your product?', 'speakers')
  // It ends before the sentence is written down.
  expect(await page.evaluate(() => window.desktopBridge.recording.stopRecording())).toEqual({ success: true })
  await call.hasRead('Can you tell me more about the security of your product?', false)
  await eventually(() => call.events.includes('ended'))
  // The whole list is compared, so a reconnection may not announce a second start, and the end
  // comes once.
  expect(call.events).toEqual(['started session-1', 'reconnecting', 'ended'])

  // The backend knows none of these sessions and refuses all sentences, so the app keeps them.
  await call.record('session-2')
  await sound.say('I think that is a very good question.', 'room')
  await call.hasRead('I think that is a very good question.', true)
  await sound.say('Please call me on Monday morning.', 'speakers')
  await call.hasRead('Please call me on Monday morning.', false)
  await app.crash()

  const next = new RunningApp({ home, environment })
  const nextPage = await next.mainPage()
  const state = await nextPage.evaluate(() => window.desktopBridge.recording.getState())
  // The restarted app still names the session that the crash cut off, but does not record it any
  // further.
  expect(state).toMatchObject({ isRecording: false, sessionId: 'session-2' })
  const later = new ListeningPage(nextPage)
  await later.listen()
  // The app's own page asks for them too, so each may come more than once.
  await expect.poll(() => eachOnce(later.finals)).toEqual(eachOnce(call.finals))

  // Quitting in the middle of a recording also has to give the microphone back.
  await later.record('session-3')
  expect(await next.quit()).toBe(0)
  await eventually(async () => !(await sound.isRecorded()))
})

it('lets go of the microphone when it is told to, whatever it is doing', async () => {
  const app = new RunningApp({ home: signedInHome(backend), environment })
  const page = await app.mainPage()

  // Both calls leave the page without waiting for each other, so the stop arrives while the start
  // is still under way. The start must then fail, and the stop succeed.
  const withdrawn = await page.evaluate(async () => {
    const { recording } = window.desktopBridge
    return await Promise.all([recording.startRecording(null, 'adhoc'), recording.stopRecording()])
  })
  expect(withdrawn).toEqual([{ success: false, error: 'The recording was stopped before it had started' }, { success: true }])
  // Asked once, without waiting: the microphone has to be free as soon as both calls have
  // answered.
  expect(await sound.isRecorded()).toBe(false)

  const restarted = await page.evaluate(async () => {
    const { recording } = window.desktopBridge
    const press = async () => {
      await recording.hearAhead({ meetingId: 'm1', meetingTitle: null, mode: 'adhoc', pressedAt: Date.now() })
      return await recording.startRecording('m1', 'adhoc')
    }
    await press()
    // The stop of the old recording and the press for a new one overlap here. The new one must
    // survive, which the checks below show.
    return await Promise.all([recording.stopRecording(), press()])
  })
  expect(restarted).toEqual([{ success: true }, { success: true }])
  await eventually(() => sound.isRecorded())
  // The recording does not depend on the page: the reloaded one still reports it as running.
  await page.reload()
  const isRecording = () => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording)
  expect(await isRecording()).toBe(true)

  await page.evaluate(() => window.desktopBridge.auth.logout())
  expect(await isRecording()).toBe(false)
  await eventually(async () => !(await sound.isRecorded()))
  expect(await app.quit()).toBe(0)
})
