import { EventEmitter } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ChannelCount } from '#packages/transcription-protocol/index.ts'
import type { CaptureMode } from '#shared/recording/capture-mode.ts'
import type { AudioCaptureDiagnostics } from '#shared/recording/recording-diagnostics.ts'
import type { CaptureEventMap } from '../capture/capture-events.ts'
import { network } from '../core/network/network.ts'
import { checkSession } from '../core/session/sign-out.ts'
import { failureFor, GatewayFailure } from './gateway-failure.ts'
import { GatewayRecording } from './gateway-recording.ts'
import { type CaptureEngine, Hearing } from './hearing.ts'
import { SoundFiles } from './sound-files.ts'
import type { openGatewayStream } from './open-gateway-stream.ts'
import type { ProviderEvents } from './provider-events.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND
const BEGINNING = 1_800_000_000_000

const outside = vi.hoisted(() => ({
  user: 'ann',
  connect: (() => Promise.reject(new Error('Not in this test'))) as unknown as typeof openGatewayStream
}))
vi.mock('./open-gateway-stream.ts', () => ({
  openGatewayStream: (...call: Parameters<typeof openGatewayStream>) => outside.connect(...call)
}))
vi.mock('../core/session/stored-session.ts', () => ({ getSession: () => outside.user && { userId: outside.user } }))
vi.mock('../core/session/sign-out.ts', () => ({ checkSession: vi.fn(async () => undefined) }))
vi.mock('node:os', async (original) => ({ ...(await original<typeof import('node:os')>()), uptime: () => Date.now() / 1000 }))
vi.mock('node:timers/promises', () => ({
  setImmediate: () => Promise.resolve(),
  setTimeout: (ms: number, _value?: unknown, options?: { signal: AbortSignal }) =>
    options ? untilAborted(options.signal, pause(ms)) : pause(ms)
}))

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function untilAborted(signal: AbortSignal, work: Promise<unknown> | undefined): Promise<void> {
  signal.throwIfAborted()
  const over = new AbortController()
  const aborted = new Promise((_, reject) => signal.addEventListener('abort', () => reject(new Error('aborted')), { signal: over.signal }))
  await Promise.race([work, aborted]).finally(() => over.abort())
}

/** Hears a piece of sound every second, which says what time it was, for as long as there is a microphone. */
class FakeEngine extends EventEmitter<CaptureEventMap> implements CaptureEngine {
  hasMicrophone = true
  /** While the computer sleeps nothing is heard, and nothing breaks. */
  isAsleep = false
  /** While the app hangs, what is heard waits for it. */
  isHeldUp = false
  readonly #waiting: Buffer[] = []
  mode: CaptureMode | undefined
  #clock: NodeJS.Timeout | undefined

  isActive = () => this.mode !== undefined
  configureEchoCancellation = () => {}
  watchForModeChanges = () => {}
  speakerBacklogMs = () => 0
  captureDiagnostics = () => ({}) as AudioCaptureDiagnostics
  start(mode: CaptureMode): void {
    this.mode = mode
    this.#clock = setInterval(() => this.#hear(mode), SECOND)
  }
  stopCapture(): void {
    this.mode = undefined
    clearInterval(this.#clock)
  }
  stop(): void {
    this.stopCapture()
  }

  #hear(mode: CaptureMode): void {
    if (!this.hasMicrophone) {
      clearInterval(this.#clock)
      this.emit('capture:error', new Error('unplugged'))
    } else if (!this.isAsleep) {
      const second = Buffer.alloc(mode === 'mic-and-speaker' ? 64_000 : 32_000)
      second.writeUInt32LE((Date.now() - BEGINNING) / SECOND)
      this.#waiting.push(second)
      if (!this.isHeldUp) this.#handOver()
    }
  }

  /** A little at a time, as the app reads it. */
  #handOver(): void {
    const second = this.#waiting.shift()
    if (!second) return
    this.emit('capture:audio', second)
    setTimeout(() => this.#handOver(), 20)
  }
}

/** A stream at the gateway's end. */
class FakeStream extends EventEmitter {
  readonly streamId = crypto.randomUUID()
  readonly channels: ChannelCount
  readonly negotiatedTrackCount = 2
  unacknowledgedHandoffMs = 0
  isReady = true
  failure: GatewayFailure | undefined
  /** Since the network is gone nothing arrives, though no end notices. */
  isDeaf = false
  #positionMs: number

  constructor(channels: ChannelCount, offsetMs: number) {
    super()
    this.channels = channels
    this.#positionMs = offsetMs
  }

  sendAudio(chunk: Buffer): boolean {
    if (!this.isReady) return false
    setTimeout(() => {
      if (this.isDeaf || !this.isReady) return
      if (chunk.length !== 32_000 * this.channels) throw new Error('Sound with another number of channels came')
      this.#positionMs += SECOND
      written.push([chunk.readUInt32LE(), Math.round(this.#positionMs / SECOND)])
      this.emit('gateway:audio-taken', 1)
    }, 10)
    return true
  }

  fail(failure = failureFor('socket_closed', 'gone')): void {
    if (this.failure) return
    this.failure = failure
    this.emit('gateway:failure', failure)
  }

  /** Only an error that the gateway tells leaves the socket open. */
  async finalize(): Promise<void> {
    if (this.failure?.code !== 'socket_closed') await pause(this.isDeaf ? 15 * SECOND : 300)
  }

  close(): void {
    this.isReady = false
  }
}

const folder = mkdtempSync(join(tmpdir(), 'gateway-recording-'))
const sounds = new SoundFiles(() => folder)
let engine: FakeEngine
let hearing: Hearing
let newRecording: () => GatewayRecording
let recording: GatewayRecording
let streams: FakeStream[]
/** What keeps a connection from coming about. */
let obstacle: (() => Promise<unknown>) | undefined
/** Each second that the gateway has written down: when it was heard, and when the gateway takes it for heard. */
let written: [heardAt: number, datedAt: number][]
let told: string[]

const refuse = () => Promise.reject(new Error('ECONNREFUSED'))
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const passed = () => (Date.now() - BEGINNING) / SECOND
const seconds = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, index) => from + index)

function pullOutCable(): void {
  obstacle = refuse
  streams.at(-1)!.fail()
}

async function loseNetwork(ms: number): Promise<void> {
  pullOutCable()
  await pass(ms)
  obstacle = undefined
}

async function stop(): Promise<void> {
  const stopped = recording.stop()
  await pass(5 * SECOND)
  await stopped
}

beforeEach(async () => {
  vi.useFakeTimers({ now: BEGINNING })
  vi.clearAllMocks()
  ;[outside.user, obstacle, streams, written, told] = ['ann', undefined, [], [], []]
  outside.connect = async ({ channels, timelineOffsetMs }, listenTo, signal) => {
    await untilAborted(signal, obstacle?.())
    const stream = new FakeStream(await channels, timelineOffsetMs())
    listenTo(stream as never)
    streams.push(stream)
    return stream as never
  }
  engine = new FakeEngine()
  const selectCapture = () => Promise.resolve({ mode: 'mic-and-speaker' as const, topology: 'standard' as const })
  const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }
  hearing = new Hearing({ engine, selectCapture }, wishes, sounds.begin({}))
  const events = new EventEmitter<ProviderEvents>()
  events.on('provider:error', ({ type }) => told.push(type))
  events.on('provider:reconnecting', ({ attempt }) => told.push(`reconnecting ${attempt} at ${passed()}`))
  events.on('provider:reconnected', ({ isWhole }) => told.push(isWhole ? 'reconnected' : 'reconnected, with a gap'))
  events.on('provider:reconnect-failed', ({ lacked }) => told.push(`no ${lacked}`))
  events.on('provider:recording-ended', ({ lacked }) => told.push(lacked ? `ended for want of a ${lacked}` : 'ended'))
  const speakerNaming = { noteCaptureMode: vi.fn(), noteAudioDelivered: vi.fn(), noteDiscontinuity: vi.fn(), attribute: () => undefined }
  newRecording = () => new GatewayRecording({ log: hearing.log, hearing }, { events, speakerNaming })
  recording = newRecording()
  await recording.start({ vocabulary: [] })
  await pass(10 * SECOND)
})
afterEach(() => {
  hearing.close()
  recording.abandon()
  vi.useRealTimers()
})

it.each<[string, () => Promise<unknown>]>([
  ['a moment without the gateway', () => loseNetwork(SECOND)],
  ['twenty minutes without a network', () => loseNetwork(20 * MINUTE).then(() => network.noteOnline())],
  ['twenty minutes without the gateway', () => loseNetwork(20 * MINUTE).then(() => pass(2 * MINUTE))],
  ['an error that the gateway tells while it leaves the socket open', async () => streams[0]!.fail(failureFor('internal_error', 'told'))],
  [
    'a network that is gone without a word',
    async () => {
      streams[0]!.isDeaf = true
      await pass(20 * SECOND)
      streams[0]!.fail()
    }
  ],
  [
    'an outage in which the devices change twice',
    async () => {
      pullOutCable()
      for (const mode of ['mic-only', 'mic-and-speaker'] as const) {
        await pass(20 * SECOND)
        engine.emit('capture:mode-change-requested', { mode })
      }
      obstacle = undefined
    }
  ],
  [
    'a minute in which the app hangs',
    async () => {
      engine.isHeldUp = true
      await pass(MINUTE)
      engine.isHeldUp = false
    }
  ],
  [
    'a connection that breaks again while it catches up',
    async () => {
      await loseNetwork(MINUTE)
      await pass(8 * SECOND + 100)
      await loseNetwork(MINUTE)
    }
  ]
])('writes down every second once and at its time, after %s', async (_, happen) => {
  await happen()
  await pass(30 * SECOND)
  await stop()
  const heard = seconds(1, passed() - 5)
  expect(written).toEqual(heard.map((second) => [second, second]))
  expect(told.at(-1)).toBe('ended')
  expect(told).not.toContain('gateway-finalize-failed')
})

it('goes on as soon as the connection is back', async () => {
  await loseNetwork(SECOND)
  await pass(SECOND + 100)
  expect(told.at(-1)).toBe('reconnected')
})

it('ends at once when it is stopped while late sound comes in', async () => {
  engine.isHeldUp = true
  await pass(MINUTE)
  engine.isHeldUp = false
  streams[0]!.fail()
  await pass(2.5 * SECOND)
  const stopped = recording.stop()
  await pass(10)
  await stopped
  expect([streams.length, told.at(-1), hearing.log.isEmpty]).toEqual([1, 'ended', false])
})

it('tells of three attempts, then that there is no connection, and goes on trying', async () => {
  await loseNetwork(45 * SECOND)
  expect(recording.hasEnded).toBe(false)
  expect(checkSession).toHaveBeenCalledTimes(4)
  await pass(10 * SECOND)
  expect(told).toEqual(['reconnecting 1 at 10', 'reconnecting 2 at 12', 'reconnecting 3 at 16', 'no connection', 'reconnected'])
})

it('says that there is a gap when the gateway could not hand on what it had read', async () => {
  streams[0]!.fail(failureFor('upstream_backpressure_overflow', 'told'))
  await pass(5 * SECOND)
  expect(told.at(-1)).toBe('reconnected, with a gap')
})

it.each([
  ['with a connection', () => {}],
  ['without one', pullOutCable]
])('dates what is said after a sleep right, %s', async (_, begin) => {
  begin()
  await pass(10 * SECOND)
  engine.isAsleep = true
  await pass(10 * MINUTE)
  engine.isAsleep = false
  await pass(10 * SECOND)
  obstacle = undefined
  network.noteOnline()
  await pass(MINUTE)
  await stop()
  const heard = [...seconds(1, 20), ...seconds(621, passed() - 5)]
  expect(written).toEqual(heard.map((second) => [second, second]))
})

it('hears a microphone that is back before the connection is, and tells of both', async () => {
  pullOutCable()
  await pass(10 * SECOND)
  engine.hasMicrophone = false
  await pass(2 * SECOND)
  expect(told.at(-1)).toBe('no microphone')
  await pass(18 * SECOND)
  expect(told.at(-1)).toBe('no microphone')
  engine.hasMicrophone = true
  await pass(MINUTE)
  expect(told.at(-1)).toBe('no connection')
  obstacle = undefined
  await pass(MINUTE)
  await stop()
  expect(written.every(([heardAt, datedAt]) => heardAt === datedAt)).toBe(true)
  const missing = seconds(1, passed() - 5).filter((second) => !written.some(([heardAt]) => heardAt === second))
  expect([missing[0], missing.length, told.at(-1)]).toEqual([21, missing.at(-1)! - 20, 'ended'])
  expect(missing.length).toBeLessThan(25)
})

it('ends when its microphone is gone, after what was heard', async () => {
  engine.hasMicrophone = false
  await pass(2 * SECOND)
  expect([written.length, told, hearing.isOpen]).toEqual([10, ['no microphone', 'ended for want of a microphone'], false])
})

it('ends at once when no other stream would do better, also while it looks for a connection, and keeps what was said', async () => {
  const refusal = new GatewayFailure('provider_auth_failed', 'No', false)
  obstacle = () => Promise.reject(refusal)
  streams[0]!.fail()
  await pass(3 * SECOND)
  expect([told.slice(1), hearing.isOpen, hearing.log.isEmpty]).toEqual([['gateway-stream-failed', 'ended'], false, false])
  expect(recording.captureDiagnosticsSnapshot().lastError).toEqual({ code: 'provider_auth_failed', retryable: false })
})

it.each([
  ['sends again what was on its way when it refuses all sound', 'provider_quota_exhausted', seconds(1, 15)],
  ['drops what was on its way when it refuses that', 'provider_input_rejected', [...seconds(1, 10), ...seconds(13, 15)]]
])('%s', async (_, code, heard) => {
  await pass(SECOND / 2)
  streams[0]!.isDeaf = true
  await pass(5 * SECOND)
  streams[0]!.fail(new GatewayFailure(code, 'No', false))
  await pass(SECOND / 2)
  expect([told, hearing.isOpen]).toEqual([['gateway-stream-failed', 'ended'], false])
  recording = newRecording()
  await recording.start({ vocabulary: [] })
  await pass(SECOND)
  expect(written.map(([heardAt]) => heardAt)).toEqual(heard)
})

it('goes back to the former mode when the gateway refuses that of the new devices, and hears them all the same', async () => {
  obstacle = () => {
    obstacle = undefined
    return Promise.reject(new GatewayFailure('provider_input_rejected', 'No', false))
  }
  engine.emit('capture:mode-change-requested', { mode: 'mic-only' })
  await pass(10 * SECOND)
  expect([engine.mode, streams.map(({ channels }) => channels)]).toEqual(['mic-and-speaker', [2, 2]])
  expect(recording.captureDiagnosticsSnapshot().rollovers).toMatchObject([{ fromChannels: 2, toChannels: 1, status: 'failed' }])
})

it('keeps the sound of the next devices when the gateway refuses all', async () => {
  pullOutCable()
  await pass(20 * SECOND)
  engine.emit('capture:mode-change-requested', { mode: 'mic-only' })
  await pass(MINUTE)
  obstacle = () => {
    obstacle = () => Promise.reject(new GatewayFailure('provider_quota_exhausted', 'No', false))
    return Promise.resolve()
  }
  await pass(MINUTE)
  expect([told.at(-1), hearing.isOpen]).toEqual(['ended', false])
  obstacle = undefined
  recording = newRecording()
  await recording.start({ vocabulary: [] })
  await pass(MINUTE)
  expect(written.map(([heardAt]) => heardAt)).toEqual(seconds(1, written.length))
  expect(written.length).toBeGreaterThan(90)
})

it.each([
  ['fails', refuse],
  ['hangs', () => new Promise(() => {})]
])('ends at once when it is stopped while an attempt to connect %s, and leaves the rest to other recordings', async (_, attempt) => {
  obstacle = attempt
  streams[0]!.fail()
  await pass(20 * SECOND)
  engine.emit('capture:mode-change-requested', { mode: 'mic-only' })
  await pass(10 * SECOND)
  const stopped = recording.stop()
  expect(engine.isActive()).toBe(false)
  await pass(10)
  await stopped
  expect([written.length, told.at(-1)]).toEqual([10, 'ended'])

  obstacle = undefined
  for (const breaksAgain of [true, false]) {
    recording = newRecording()
    await recording.start({ vocabulary: [] })
    await pass(100)
    if (breaksAgain) streams.at(-1)!.fail()
    await pass(5 * SECOND)
    await recording.stop()
  }
  expect(written.map(([heardAt]) => heardAt)).toEqual(seconds(1, 40))
  expect(told).not.toContain('gateway-finalize-failed')
})

it.each<[string, () => unknown]>([
  ['a network that is gone without a word', () => (streams[0]!.isDeaf = true)],
  [
    'a connection that hangs after a change of devices',

    () => {
      obstacle = () => new Promise(() => {})
      engine.emit('capture:mode-change-requested', { mode: 'mic-only' })
    }
  ]
])('waits only a moment for %s once it is stopped, and keeps the rest', async (_, begin) => {
  begin()
  await pass(5 * SECOND)
  const ended = vi.fn()
  void recording.stop().then(ended)
  await pass(5 * SECOND + 100)
  expect(ended).toHaveBeenCalled()
  expect(told).toEqual(['ended'])

  obstacle = undefined
  recording = newRecording()
  await recording.start({ vocabulary: [] })
  await pass(SECOND)
  expect(written.map(([heardAt]) => heardAt)).toEqual(seconds(1, 15))
})

it('writes down the sound of the last devices too when it is stopped while those change', async () => {
  engine.emit('capture:mode-change-requested', { mode: 'mic-only' })
  await pass(5 * SECOND)
  for (const mode of ['mic-and-speaker', 'mic-only'] as const) {
    engine.emit('capture:mode-change-requested', { mode })
    await pass(SECOND)
  }
  await stop()
  expect(written.map(([heardAt]) => heardAt)).toEqual(seconds(1, 17))
})

it.each<[string, () => unknown]>([
  ['when the connection is back', pullOutCable],
  ['for the sound of other devices', () => engine.emit('capture:mode-change-requested', { mode: 'mic-only' })]
])('sends in the name of its own user only, who may sign in again, %s', async (_, begin) => {
  begin()
  ;[outside.user, obstacle] = ['ben', undefined]
  await pass(15 * SECOND)
  outside.user = ''
  await pass(15 * SECOND)
  expect(streams.length).toBe(1)
  outside.user = 'ann'
  await pass(30 * SECOND)
  await stop()
  expect(written.length).toBeGreaterThan(9)
  expect(written).toEqual(seconds(1, written.length).map((second) => [second, second]))
  expect(told).not.toContain('gateway-finalize-failed')
})

it('ends after a stop as soon as nobody wants the rest', async () => {
  await loseNetwork(MINUTE)
  while (!told.includes('reconnected')) await pass(10)
  const stopped = recording.stop()
  hearing.log.clear()
  await pass(SECOND)
  await stopped
  expect([told.at(-1), written.length < 20]).toEqual(['ended', true])
})

it('leaves what has not gone out to the next recording when somebody waits for its end', async () => {
  await loseNetwork(20 * MINUTE)
  while (!told.includes('reconnected')) await pass(10)
  const ended = vi.fn()
  void recording.stop().then(ended)
  recording.leaveRest()
  await pass(SECOND)
  expect([ended.mock.calls.length, written.length < 20]).toEqual([1, true])
  recording = newRecording()
  await recording.start({ vocabulary: [] })
  await pass(MINUTE)
  expect(written.map(([heardAt]) => heardAt)).toEqual(seconds(1, written.length))
  expect(written.length).toBeGreaterThan(20 * 60)
})
