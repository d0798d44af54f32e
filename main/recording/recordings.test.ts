/*
 * Plays recordings through interruptions, restarts, stops and account changes, and checks what the
 * page is told and when. Recordings runs on a fake clock with a provider, a page and a call
 * detection that the tests control: they set account, need and heardMs, break a recording off and
 * move time on with pass. Messages to the page become lines in told with their second, so the
 * expectations read as a timeline. The last tests swap work for ScriptedWork, which holds starts
 * and ends back, to try them in many orders.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import type { RecordingInterruption, RecordingNeed } from '#shared/recording/recording-events.ts'
import { Calls } from '../meetings/call/calls.ts'
import { RecordedCall } from '../meetings/call/recorded-call.ts'
import { MeetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'
import type { EchoCancellationWishes } from '../transcription/hearing.ts'
import type { SoundLog } from '../transcription/sound-log.ts'
import { type RecordingProvider, Recordings, type RecordingsParts } from './recordings.ts'
import type { Writing } from './writing.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND
const meet = { bundleId: 'com.google.Chrome', pid: 1, deviceUID: '', deviceName: '' }

/**
 * Polls nothing by itself: the tests emit "update" by hand. The counted calls let a test check
 * that each start was matched by a stop.
 */
class FakeDetection extends MeetingDetectionService {
  override start = vi.fn()
  override stop = vi.fn()
}

let detection: FakeDetection
let calls: Calls
let recordings: Recordings
/**
 * Empty while nobody is signed in.
 */
let account: string
/**
 * What the provider answers when asked what is lacking; undefined once a recording could go on.
 */
let need: RecordingNeed | undefined
let heardMs: number
let beginning: number
/** What the page was told, each with the seconds since the beginning. */
let told: string[]
/** What is being written down, and how it is written. */
let writing: Partial<Writing>
/**
 * Looked up at each call, so a test can replace it after Recordings has been built.
 */
let work: Pick<RecordingsParts, 'write' | 'finish'>

/**
 * The one log handed to every recording here, so calls on it are counted across recordings.
 */
const noise = { isEmpty: true, lengthMs: 0, clear: () => {}, keep: () => {}, putBefore: () => {} } as unknown as SoundLog

app.setPath('userData', mkdtempSync(join(tmpdir(), 'recordings-')))

// The fake clock has to come first: beginning is read from it, and the timers of Calls and
// Recordings must run on it.
beforeEach(() => {
  vi.useFakeTimers()
  beginning = Date.now()
  told = []
  account = 'ann'
  need = 'connection'
  heardMs = 10 * MINUTE
  detection = new FakeDetection()
  calls = new Calls(detection, async () => need !== 'microphone')
  work = { write: async () => writing as Writing, finish: async () => {} }
  // Turns a message into a line such as "connection 5" for an interruption waiting for the
  // connection after 5 seconds. One that waits for nothing in particular reads "the user", and an
  // empty list "nothing".
  const tell = (channel: string, data: unknown) => {
    // The page that has begun the start hears so of its end.
    if (channel === 'recording:unwanted') return true
    const news = channel === 'recording:resume' ? 'resume' : channel === 'recording:max-duration-warning' && 'limit ahead'
    const needs = news ? [news] : (data as RecordingInterruption[]).map(({ waitsFor }) => waitsFor ?? 'the user')
    told.push(`${needs.join(', ') || 'nothing'} ${(Date.now() - beginning) / SECOND}`)
    return true
  }
  const provider = {
    hasMicrophone: async () => need !== 'microphone',
    findNeed: async () => need,
    // heardMs is copied when the hearing begins, so a test must set it before its recording
    // starts. Without isListening, nothing is awaited after finish.
    hear: () => ({ isOpen: true, heardMs, finish: async () => {}, close: () => {} }),
    isRecordingActive: () => true,
    leaveRest: () => {},
    sounds: { begin: () => noise }
  }
  recordings = new Recordings({
    calls,
    provider: provider as unknown as RecordingProvider,
    page: { sendToRenderer: tell, sendIfReady: tell },
    account: () => account,
    readEchoCancellationWishes: () => ({}) as EchoCancellationWishes,
    write: (...start) => work.write(...start),
    onHeard: () => {},
    onWriting: () => {},
    finish: (ended) => work.finish(ended),
    onWritten: () => {}
  })
})
// Closes while the fake clock is still installed, since the timers to be cleared were made on it.
afterEach(() => {
  recordings.close()
  vi.useRealTimers()
})

/**
 * The async variant also lets promises settle between timers, which the awaited checks for a need
 * depend on.
 */
const pass = (duration: number) => vi.advanceTimersByTimeAsync(duration)

const demo = { meetingId: 'm1', meetingTitle: 'Demo', mode: 'adhoc' as const }

/**
 * The default presses the button only when no recording is handed in, so a resumed one can be
 * started without a new press.
 */
function start(wish = demo, recording = recordings.press(wish)): Promise<void> {
  return recordings.start(recording, { ...wish, sessionBeganAt: Date.now() })
}

/** A recording runs, perhaps again, and breaks off. */
async function breakOff(lacked: RecordingNeed | null, { scheduledEndAt = Infinity } = {}): Promise<void> {
  const details = { startedAt: Date.now() } as Writing['details']
  // Infinity stands for a call without a scheduled end.
  writing = { details, call: Object.assign(new RecordedCall(calls), { scheduledEndAt }) }
  const user = account
  // A recording belongs to the account it began under, so ann is signed in for the start and the
  // test's own account comes back before the break.
  account = 'ann'
  await start(demo, recordings.findToStart('m1'))
  account = user
  // Null becomes undefined, which Recordings takes as a refusal for good.
  recordings.breakOff(lacked ?? undefined)
}

// The need goes at second 34, the look at 35 finds that, and with no start following, the page is
// asked again at 50. After the discard no timer, listener or detection may be left running.
it('looks for the connection every 5 seconds, and has the recording resumed until somebody says that it records', async () => {
  await breakOff('connection')
  await pass(34 * SECOND)
  need = undefined
  await pass(17 * SECOND)
  expect(told).toEqual(['connection 0', 'resume 35', 'resume 50'])
  recordings.discard('m1')
  await pass(MINUTE)
  expect(told.slice(3)).toEqual(['nothing 51'])
  expect([vi.getTimerCount(), detection.listenerCount('update'), detection.stop.mock.calls.length]).toEqual([
    0,
    0,
    detection.start.mock.calls.length
  ])
})

// Pressing for m2 ends the waiting m1, hence "nothing 0". The need goes just after the look at
// second 20, so the next one, at 25, resumes.
it('waits for a recording that could not start, as for one that broke off, and not for both', async () => {
  await breakOff('connection')
  recordings.press({ meetingId: 'm2', meetingTitle: null, mode: 'adhoc' })
  await pass(5 * SECOND)
  expect(await recordings.startLater({ meetingId: 'm2', lacked: 'connection' })).toBe(true)
  await pass(15 * SECOND)
  need = undefined
  await pass(10 * SECOND)
  expect(told).toEqual(['connection 0', 'nothing 0', 'connection 5', 'resume 25'])
  await recordings.stop()
  await pass(MINUTE)
  expect(told.slice(4)).toEqual(['nothing 30'])
})

it('says that a microphone is missing, also when a start has failed for want of a connection', async () => {
  need = 'microphone'
  recordings.press(demo)
  await recordings.startLater({ meetingId: 'm1', lacked: 'connection' })
  expect(told.at(-1)).toBe('microphone 0')
})

it.each(['its user', 'the gateway'])('writes out what was heard last when %s ends the recording, since the app may crash', async (who) => {
  const keep = vi.spyOn(noise, 'keep')
  if (who === 'the gateway') await breakOff(null)
  else {
    // An end that never resolves shows that the sound is kept before the writing down is over.
    work.finish = () => new Promise(() => {})
    await start()
    void recordings.stop()
  }
  expect(keep).toHaveBeenCalledOnce()
  keep.mockRestore()
})

// Discarding clears the sound only once the recording has an end. The held back finish keeps it in
// the state of being written down for the second discard.
it('throws away what is still being written down for a stopped recording, and nothing of one that runs', async () => {
  const clear = vi.spyOn(noise, 'clear')
  let end = () => {}
  work.finish = () => new Promise((resolve) => (end = resolve))
  writing = { details: { startedAt: Date.now() } as Writing['details'] }
  await start()
  recordings.discard('m1')
  expect(clear).not.toHaveBeenCalled()
  const stopped = recordings.stop()
  recordings.discard('m1')
  expect(clear).toHaveBeenCalledOnce()
  end()
  await stopped
})

// pageReady repeats the old need at second 1, then looks and finds the new one. The microphone is
// back at 11 and noticed by 13.
it('looks at once when the page has news, and says what it waits for now', async () => {
  await breakOff('connection')
  await pass(SECOND)
  need = 'microphone'
  recordings.pageReady()
  await pass(10 * SECOND)
  need = undefined
  await pass(2 * SECOND)
  expect(told).toEqual(['connection 0', 'connection 1', 'microphone 1', 'resume 13'])
})

// An empty account leaves the recording waiting, ann's return resumes it, and a different account
// ends it.
it('waits for its user’s return, and tells another user nothing', async () => {
  need = undefined
  account = ''
  await breakOff('sign-in')
  await pass(MINUTE)
  account = 'ann'
  recordings.accountChanged()
  recordings.pageReady()
  await pass(SECOND)
  expect(told).toEqual(['sign-in 0', 'sign-in 60', 'resume 60'])
  account = 'ben'
  recordings.accountChanged()
  recordings.pageReady()
  expect(told.slice(3)).toEqual(['nothing 61'])
})

// The gaps between resumes are 16, 30, 60, 120, 120 and 120 seconds: they grow up to two minutes
// and stay there.
it('lets a microphone that delivers nothing try ever more rarely, but every two minutes', async () => {
  need = undefined
  heardMs = 0
  for (let count = 0; count < 6; count++) {
    await breakOff('microphone')
    // Each break adds a line that is no resume, so the loop runs until the next one comes.
    while (!told.at(-1)?.startsWith('resume')) await pass(SECOND)
  }
  const resumed = told.filter((what) => what.startsWith('resume'))
  expect(resumed).toEqual([16, 46, 106, 226, 346, 466].map((second) => `resume ${second}`))
})

it('tries a microphone again at once that has only stopped to deliver, also early in a recording', async () => {
  need = undefined
  heardMs = 5 * SECOND
  await breakOff('microphone')
  await pass(SECOND)
  expect(told).toEqual(['microphone 0', 'resume 0'])
})

// Here the need itself was seen to go away, so the wait for a silent microphone does not apply.
it('trusts a microphone at once that was pulled out, though it had delivered nothing', async () => {
  need = 'microphone'
  heardMs = 0
  await breakOff('microphone')
  await pass(SECOND)
  need = undefined
  await pass(SECOND)
  expect(told).toEqual(['microphone 0', 'resume 2'])
})

it('leaves to the user what cannot come back by itself', async () => {
  await breakOff(null)
  await pass(MINUTE)
  expect(told).toEqual(['the user 0'])
  expect(recordings.heard).toBeUndefined()
})

// The rows hold functions because beginning is only set right before each test.
it.each<[string, number, () => Promise<void>]>([
  ['a long silence, in which nobody held a microphone', 15, () => breakOff('sign-in')],
  ['the end of the calendar event', 7, () => breakOff('sign-in', { scheduledEndAt: beginning + 7 * MINUTE })]
])('gives up after %s', async (_, minutes, begin) => {
  account = ''
  await begin()
  await pass(20 * MINUTE)
  expect(told).toEqual(['sign-in 0', `the user ${minutes * 60}`])
})

// Thirty minutes is twice the silence after which waiting would end, but the level noted every
// minute keeps it going.
it('waits on while somebody speaks', async () => {
  await breakOff('connection')
  for (let minute = 0; minute < 30; minute++) {
    await pass(MINUTE)
    recordings.noteAudioLevel(0.5)
  }
  expect(told).toEqual(['connection 0'])
})

it('takes no call for ended because its microphone was pulled out, and lets its app take the microphone again', async () => {
  const poll = async (isInCall: boolean) => {
    const processes = isInCall ? [meet] : []
    detection.emit('update', { pollAt: Date.now(), processes, activeInputCount: 1, isApiSupported: true })
    await pass(5 * SECOND)
  }
  await breakOff('connection')
  await poll(true)
  need = 'microphone'
  // The app vanishes from the updates for 25 seconds while the microphone is missing, which must
  // not count as the end of the call.
  for (let polls = 0; polls < 5; polls++) await poll(false)
  need = 'connection'
  await poll(false)
  await poll(true)
  expect(told).not.toContainEqual(expect.stringContaining('the user'))
  expect(recordings.heard?.need).toBe('connection')
})

// The second call outlasts the loop, so only the limit of 240 minutes ends the wait, with the
// warning 15 minutes ahead.
it.each([
  ['when the call has ended', 60, ['the user 60']],
  ['after four hours of a call, and says so before', 300, ['limit ahead 225', 'the user 240']]
])('gives up %s', async (_, callMinutes, news) => {
  account = ''
  await breakOff('sign-in')
  for (let passed = 0; passed < 300 * MINUTE; passed += 5 * SECOND) {
    const processes = passed < callMinutes * MINUTE ? [meet] : []
    detection.emit('update', { pollAt: Date.now(), processes, activeInputCount: 1, isApiSupported: true })
    await pass(5 * SECOND)
  }
  // Rounds seconds to minutes, since an end may be noticed some polls late.
  const inMinutes = told.map((what) => what.replace(/\d+$/, (seconds) => String(Math.round(Number(seconds) / 60))))
  expect(inMinutes.slice(1)).toEqual(news)
})

/** A recorder whose starts and ends take until the next "goOn", and counts how many recordings it has open. */
class ScriptedWork {
  open = 0
  most = 0
  readonly #waiting: (() => void)[] = []

  /**
   * Counts itself open before waiting, so overlapping starts show up in most. An aborted start
   * gets no finish and has to take itself off again.
   */
  readonly write: RecordingsParts['write'] = async (_recording, _request, signal) => {
    this.most = Math.max(this.most, ++this.open)
    await this.#wait()
    if (signal.aborted) this.open--
    signal.throwIfAborted()
    return { details: {}, call: new RecordedCall(calls) } as Writing
  }

  readonly finish = async () => {
    await this.#wait()
    this.open--
  }

  /**
   * Releases the longest waiting step, then lets what follows from it run.
   */
  async goOn(): Promise<void> {
    this.#waiting.shift()?.()
    await pass(0)
  }

  /**
   * Goes on at least once and checks again after each step, as an end that is released may let a
   * waiting start begin.
   */
  async goOnToTheEnd(): Promise<void> {
    do await this.goOn()
    while (this.#waiting.length > 0)
  }

  #wait(): Promise<void> {
    return new Promise((resolve) => this.#waiting.push(resolve))
  }
}

it('writes one recording down at a time, and keeps to the newest wish, in whatever order things happen', async () => {
  const steps = ['first', 'second', 'stop', 'goOn', 'breakOff'] as const
  let orders: (typeof steps)[number][][] = [[]]
  // Only the orders of full length remain: 5 steps in 5 places make 3125.
  for (let length = 1; length <= 5; length++) orders = orders.flatMap((order) => steps.map((step) => [...order, step]))

  const wrong: string[] = []
  for (const order of orders) {
    const scripted = (work = new ScriptedWork())
    const answers: Promise<unknown>[] = []
    let wanted: string | undefined
    for (const step of order) {
      if (step === 'goOn') await scripted.goOn()
      else if (step === 'stop') answers.push(recordings.stop())
      else if (step === 'breakOff' && recordings.running) {
        // A recording that breaks off is closed already, so it is taken off here and not by
        // finish.
        scripted.open--
        recordings.breakOff(undefined)
      } else if (step === 'breakOff') continue
      else if (wanted !== step) answers.push(start({ ...demo, meetingId: step }).catch((error: unknown) => error))
      // goOn leaves the wish as it was; a stop or a break withdraws it.
      if (step !== 'goOn') wanted = step === 'stop' || step === 'breakOff' ? undefined : step
    }
    await scripted.goOnToTheEnd()
    // Something running must be the meeting wanted last, and nothing may run only when none is
    // wanted.
    const isRight = recordings.running ? recordings.heard?.isOf(wanted ?? null) : wanted === undefined
    if (!isRight || scripted.open !== Number(wanted !== undefined) || scripted.most > 1) wrong.push(order.join(', '))
    // All orders share one Recordings, so each has to leave it idle for the next.
    answers.push(recordings.stop())
    await scripted.goOnToTheEnd()
    await Promise.all(answers)
  }
  expect(wrong).toEqual([])
})

it('starts nothing any more once the app ends', async () => {
  const scripted = (work = new ScriptedWork())
  const begun = start()
  recordings.close()
  // The expectation is attached before the held start is released, so the rejection finds a
  // handler.
  await Promise.all([expect(begun).rejects.toThrow('stopped before it had started'), scripted.goOnToTheEnd()])
  await expect(start()).rejects.toThrow('The app is about to quit')
})
