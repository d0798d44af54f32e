/*
 * Drives AwaitedRecordings on a fake clock and compares what the page was told, and when. A test
 * begins with breakOff, changes need or account, which are read anew at each call, and lets time
 * go by with pass. Messages other than recording:unwanted end up in told as short texts such as
 * 'resume 175'. Detection does not poll here, so a call is seen only when a test emits an update.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RecordingInterruption, RecordingNeed } from '#shared/recording/recording-events.ts'
import { MeetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'
import type { ActiveRecording } from './active-recording.ts'
import { CallWatch } from './call-watch.ts'
import type { Hearing } from '../transcription/hearing.ts'
import { AwaitedRecordings } from './awaited-recordings.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND
const meet = { bundleId: 'com.google.Chrome', pid: 1, deviceUID: '', deviceName: '' }

class FakeDetection extends MeetingDetectionService {
  override start = vi.fn()
  override stop = vi.fn()
}

let detection: FakeDetection
let awaited: AwaitedRecordings
let account: string
let need: RecordingNeed | undefined
let beginning: number
/** What the page was told, each with the seconds since the beginning. */
let told: string[]

beforeEach(() => {
  vi.useFakeTimers()
  beginning = Date.now()
  told = []
  account = 'ann'
  need = 'connection'
  detection = new FakeDetection()
  const tell = (channel: string, data: unknown) => {
    // The page that has begun the start hears so of its end.
    if (channel === 'recording:unwanted') return true
    // A resume carries a single object and not a list. A null waitsFor means that only the user
    // can go on.
    const needs =
      channel === 'recording:resume' ? ['resume'] : (data as RecordingInterruption[]).map(({ waitsFor }) => waitsFor ?? 'the user')
    told.push(`${needs.join(', ') || 'nothing'} ${(Date.now() - beginning) / SECOND}`)
    return true
  }
  awaited = new AwaitedRecordings({
    detection,
    page: { sendToRenderer: tell, sendIfReady: tell },
    account: () => account,
    hasMicrophone: async () => need !== 'microphone',
    findNeed: async () => need,
    hear: () => ({ isOpen: true, log: { isEmpty: true }, close: () => {} }) as unknown as Hearing,
    isRecording: () => false,
    isStarting: () => false
  })
})
afterEach(() => {
  // This comes before the real timers return, since the pending looks were set on the fake clock.
  awaited.discardAll()
  vi.useRealTimers()
})

/**
 * The async form lets the promises in a look settle, so that the next look it schedules can still
 * fall into the same span.
 */
const pass = (duration: number) => vi.advanceTimersByTimeAsync(duration)

/**
 * Ten minutes count as a steady recording. Less than one minute, when the microphone is lacking,
 * adds to the vain starts.
 */
function breakOff(lacked: RecordingNeed | null, { lastedMs = 10 * MINUTE, scheduledEndAt = Infinity } = {}): void {
  const details = { meetingId: 'm1', meetingTitle: 'Demo', recordingMode: 'adhoc', startedAt: Date.now() - lastedMs }
  awaited.goOn({ details, speech: { account: 'ann' }, call: Object.assign(new CallWatch(), { scheduledEndAt }) } as ActiveRecording, lacked)
}

it('looks for the connection every 5 seconds, and has the recording resumed until somebody says that it records', async () => {
  breakOff('connection')
  await pass(3 * MINUTE - 6 * SECOND)
  // This is at 174 seconds. The look at 175 finds nothing lacking and asks for a resume, then
  // comes again 15 seconds later, because began was not called.
  need = undefined
  await pass(17 * SECOND)
  expect(told).toEqual(['connection 0', 'resume 175', 'resume 190'])
  awaited.discardAll()
  await pass(MINUTE)
  expect(told.slice(3)).toEqual(['nothing 191'])
  expect([vi.getTimerCount(), detection.listenerCount('update'), detection.stop.mock.calls.length]).toEqual([0, 0, 1])
})

it('waits for a recording that could not start, as for one that broke off, and not for both', async () => {
  breakOff('connection')
  // The press ends the wait for m1, which has no words to keep, hence 'nothing 0'. m2 is only
  // starting, and is not reported before wait.
  awaited.press({ meetingId: 'm2', meetingTitle: null, mode: 'adhoc' })
  await pass(5 * SECOND)
  expect(awaited.wait('m2', 'connection')).toBe(true)
  await pass(15 * SECOND)
  need = undefined
  await pass(10 * SECOND)
  expect(told).toEqual(['connection 0', 'nothing 0', 'connection 5', 'resume 25'])
  awaited.stop()
  await pass(MINUTE)
  expect(told.slice(4)).toEqual(['nothing 30'])
})

it('looks at once when the page has news, and says what it waits for now', async () => {
  breakOff('connection')
  await pass(SECOND)
  need = 'microphone'
  // This forgets what was told, so 'connection 1' is repeated before the look finds the microphone
  // missing. Looks then come every 2 seconds, the last in vain at 11.
  awaited.pageReady()
  await pass(10 * SECOND)
  need = undefined
  await pass(2 * SECOND)
  expect(told).toEqual(['connection 0', 'connection 1', 'microphone 1', 'resume 13'])
})

it('waits for its user’s return, and tells another user nothing', async () => {
  need = undefined
  account = ''
  breakOff('sign-in')
  await pass(MINUTE)
  account = 'ann'
  awaited.accountChanged()
  awaited.pageReady()
  await pass(SECOND)
  expect(told).toEqual(['sign-in 0', 'sign-in 60', 'resume 60'])
  account = 'ben'
  awaited.accountChanged()
  awaited.pageReady()
  expect(told.slice(3)).toEqual(['nothing 61'])
})

it('lets a microphone that delivers nothing try ever more rarely, but every two minutes', async () => {
  need = undefined
  for (let count = 0; count < 6; count++) {
    breakOff('microphone', { lastedMs: 10 * SECOND })
    while (!told.at(-1)?.startsWith('resume')) await pass(SECOND)
    awaited.discardAll()
  }
  const resumed = told.filter((what) => what.startsWith('resume'))
  // The waits are 15, 30 and 60 seconds, then 120 each time. Looks come every 2 seconds, so the
  // first wait ends at 16.
  expect(resumed).toEqual([16, 46, 106, 226, 346, 466].map((second) => `resume ${second}`))
})

it('trusts a microphone at once that was pulled out, however short the recording was', async () => {
  need = 'microphone'
  breakOff('microphone', { lastedMs: 10 * SECOND })
  // The look at 0 finds no microphone and clears the 15 seconds of distrust.
  await pass(SECOND)
  need = undefined
  await pass(SECOND)
  expect(told).toEqual(['microphone 0', 'resume 2'])
})

it('leaves to the user what cannot come back by itself', async () => {
  breakOff(null)
  await pass(MINUTE)
  expect(told).toEqual(['the user 0'])
  expect(awaited.isWaiting).toBe(false)
})

// The last column holds functions because beginning has no value yet when the table is built.
it.each<[string, number, () => void]>([
  ['a long silence, in which nobody held a microphone', 15, () => breakOff('sign-in')],
  ['the end of the calendar event', 7, () => breakOff('sign-in', { scheduledEndAt: beginning + 7 * MINUTE })]
])('gives up after %s', async (_, minutes, begin) => {
  account = ''
  begin()
  await pass(20 * MINUTE)
  expect(told).toEqual(['sign-in 0', `the user ${minutes * 60}`])
})

it('waits on while somebody speaks', async () => {
  breakOff('connection')
  // Thirty minutes are twice the silence that ends a wait in the test above.
  for (let minute = 0; minute < 30; minute++) {
    await pass(MINUTE)
    awaited.noteAudioLevel(0.5)
  }
  expect(told).toEqual(['connection 0'])
})

it('takes no call for ended because its microphone was pulled out, and lets its app take the microphone again', async () => {
  const poll = async (isInCall: boolean) => {
    const processes = isInCall ? [meet] : []
    detection.emit('update', { pollAt: Date.now(), processes, activeInputCount: 1, isApiSupported: true })
    await pass(5 * SECOND)
  }
  breakOff('connection')
  await poll(true)
  need = 'microphone'
  // These 25 seconds without hosts exceed the grace of at most 5. The missing microphone explains
  // them, and the absence is measured afresh once it is back.
  for (let polls = 0; polls < 5; polls++) await poll(false)
  need = 'connection'
  await poll(false)
  await poll(true)
  expect(told).not.toContainEqual(expect.stringContaining('the user'))
  expect(awaited.isWaiting).toBe(true)
})

it.each([
  ['when the call has ended', 60, 60],
  ['after four hours of a call', 300, 240]
])('gives up %s', async (_, callMinutes, minutes) => {
  account = ''
  breakOff('sign-in')
  // The loop runs for 300 minutes even if the call ends at 60, so a further message would show up
  // in told.
  for (let passed = 0; passed < 300 * MINUTE; passed += 5 * SECOND) {
    const processes = passed < callMinutes * MINUTE ? [meet] : []
    detection.emit('update', { pollAt: Date.now(), processes, activeInputCount: 1, isApiSupported: true })
    await pass(5 * SECOND)
  }
  expect(told).toHaveLength(2)
  expect(told[1]).toMatch('the user')
  // Zero digits leave just under half a minute for the polls and the grace.
  expect(Number(told[1]!.split(' ').at(-1)) / 60).toBeCloseTo(minutes, 0)
})
