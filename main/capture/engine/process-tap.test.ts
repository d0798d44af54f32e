/*
 * Drives ProcessTap through a scripted audio module on a faked clock. A test sets answers and
 * permission, starts the tap and moves the time on; attempts, taps and told then show when starts
 * were made, which handles they got and what the owner heard. The time is advanced asynchronously
 * because the start loop awaits the permission and the answer of the system between its timers.
 * The hook before each test resets the shared variables, so a test changes them only after that.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { AudioModule, AudioTap } from '#native/audio/audio-module.ts'
import { loadAudioModule } from '#native/audio/load-audio-module.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { CaptureEventMap } from '../capture-events.ts'
import { samplesOf } from '../../core/sound/pcm16.ts'
import { pcm } from '../test-support/tone.ts'
import { AudioRoute } from './audio-route.ts'
import type { Microphone } from './microphone.ts'
import { ProcessTap } from './process-tap.ts'
import { SystemAudioStatus } from './system-audio-status.ts'

vi.hoisted(() => (process.env.KIROA_HOST_PLATFORM = 'darwin'))
vi.mock('#native/audio/load-audio-module.ts')

/** How a start of the tap goes, in the order of the attempts; the last one stands for all further ones. */
let answers: ('started' | 'failed' | 'refused' | 'silent')[]
/** When attempts were made, in ms. */
let attempts: number[]
/**
 * The callbacks of each start are kept, so that a test can answer or deliver sound later, even
 * after a stop.
 */
let taps: { stop: () => void; report: (isStarted: boolean, status?: number) => void; deliver: (chunk: Buffer, rate: number) => void }[]
let permission: SystemAudioPermissionDetail
let told: string[]
let status: SystemAudioStatus
let tap: ProcessTap
const onAudio = vi.fn<(pcm: Buffer) => void>()
const onFallback = vi.fn()

vi.mocked(loadAudioModule).mockReturnValue({
  createAudioTap: (): AudioTap => ({
    start(_, deliver, report) {
      // The push comes afterwards, so the length is still the index of this attempt: with two
      // answers, the third attempt finds none and takes the last.
      const answer = answers[attempts.length] ?? answers.at(-1)
      attempts.push(Date.now())
      taps.push({ stop: this.stop, report, deliver })
      if (answer === 'started') report(true)
      // These 10 ms are part of each gap between attempts, so the test of the waits subtracts
      // them.
      if (answer === 'failed') setTimeout(() => report(false, 0x77686f3f), 10)
      // A silent start also answers true but never reports, which leaves only the timeout to end
      // it.
      return answer !== 'refused'
    },
    stop: vi.fn(),
    isRunning: () => true,
    lastStartError: () => ({ stage: 'tap_create', status: -1 })
  })
} as Partial<AudioModule> as AudioModule)

beforeEach(() => {
  // Starting at 0 makes the recorded times of the attempts count from the start of the test.
  vi.useFakeTimers({ now: 0 })
  onAudio.mockClear()
  onFallback.mockClear()
  answers = ['started']
  attempts = []
  taps = []
  told = []
  permission = 'dedicated-granted'
  const events = new EventEmitter<CaptureEventMap>()
  events.on('capture:speaker-unavailable', ({ method, message }) => told.push(`${method}: ${message}`))
  events.on('capture:speaker-recovered', ({ method, attempt }) => told.push(`${method}: recovered on attempt ${attempt}`))
  status = new SystemAudioStatus(events, () => permission)
  const microphone = { openForMs: 5, firstDataAfterMs: undefined } as Microphone
  tap = new ProcessTap({ status, route: new AudioRoute(), microphone, onAudio, onFallback })
})
afterEach(() => void vi.useRealTimers())

const noFallback = 'screencapturekit: ScreenCaptureKit fallback needs Screen & System Audio Recording (have dedicated-granted)'

it('tries for ten minutes while the device is not ready, and tells the owner once', async () => {
  answers = ['failed']
  void tap.start()
  // The 22 waits add up to 519 s and the 23 failures to 0.23 s, so the loop has given up well
  // before this time is over.
  await vi.advanceTimersByTimeAsync(600_000)
  const waits = attempts.slice(1).map((time, i) => time - attempts[i]! - 10)
  expect(waits).toEqual([500, 1500, 2000, 5000, 10_000, 20_000, ...Array<number>(16).fill(30_000)])
  expect(told).toEqual([noFallback])
  expect(status).toMatchObject({
    state: 'unavailable',
    processTapAttempts: 23,
    lastProcessTapFailure: { osStatus: 0x77686f3f, fourCC: 'who?' }
  })
  expect(tap.isHeld).toBe(false)
})

it('tells of a recovery only when the owner knows of the loss', async () => {
  answers = ['failed', 'started']
  void tap.start()
  // The second attempt comes at 510 ms. A quick retry announces no loss, so there is no recovery
  // to tell of either.
  await vi.advanceTimersByTimeAsync(1000)
  expect([attempts.length, told]).toEqual([2, []])
})

it('says that it is back when a retry in the background succeeds', async () => {
  answers = ['failed', 'failed', 'failed', 'failed', 'started']
  void tap.start()
  // The attempts fall at 0, 510, 2020, 4030 and 9040 ms; the loss is told after the third.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(told).toEqual([noFallback, 'process-tap: recovered on attempt 5'])
})

it.each([
  ['the device is not ready for the third time', 'failed', 3],
  ['the start is refused', 'refused', 1],
  ['no answer comes within ten seconds', 'silent', 1]
] as const)('leaves the field to the helper program when %s', async (_, answer, count) => {
  permission = 'legacy-granted'
  answers = [answer]
  void tap.start()
  // The third failure comes at 2030 ms, and the timeout of the silent start just at the end of
  // this span.
  await vi.advanceTimersByTimeAsync(10_000)
  expect([attempts.length, onFallback.mock.calls.length, told]).toEqual([count, 1, []])
  expect(tap.isHeld).toBe(false)
})

it('is not started without the permission, nor again when that is taken away', async () => {
  answers = ['failed']
  void tap.start()
  // By now the second attempt, made at 510 ms, has failed under the old permission. The third, due
  // at 2020 ms, meets the new one.
  await vi.advanceTimersByTimeAsync(600)
  permission = 'denied'
  await vi.advanceTimersByTimeAsync(600_000)
  expect(attempts).toHaveLength(2)
  expect(told).toEqual(['process-tap: System-audio permission not granted for Process Tap (denied)'])
  expect(status.state).toBe('unavailable')
})

it('ends a start under way when the system answers, and hands out nothing', async () => {
  answers = ['silent']
  void tap.start()
  // Lets the permission lookup finish, so that the stop meets a start that is already waiting for
  // its answer.
  await vi.advanceTimersByTimeAsync(0)
  tap.stop()
  expect(tap.isHeld).toBe(true)
  taps[0]?.report(true)
  taps[0]?.deliver(Buffer.alloc(2), 16_000)
  await vi.advanceTimersByTimeAsync(0)
  expect(taps[0]?.stop).toHaveBeenCalledOnce()
  expect([tap.isHeld, attempts.length, told, onAudio.mock.calls]).toEqual([false, 1, [], []])
})

it('brings the sound to the rate of the app, also when the rate of the device changes', async () => {
  await tap.start()
  // Six samples at 48 kHz become every third one, at 32 kHz every second one. Each new rate begins
  // again at the first sample of its chunk.
  for (const rate of [16_000, 48_000, 32_000]) taps[0]?.deliver(pcm(1, 2, 3, 4, 5, 6), rate)
  const samples = onAudio.mock.calls.map(([chunk]) => [...samplesOf(chunk)])
  expect(samples).toEqual([
    [1, 2, 3, 4, 5, 6],
    [1, 4],
    [1, 3, 5]
  ])
})
