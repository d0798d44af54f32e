import { EventEmitter, once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn, setTimeout as delay } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { app } from '#native/shell/app.ts'
import type { CaptureMode } from '#shared/recording/capture-mode.ts'
import type { AudioCaptureDiagnostics } from '#shared/recording/recording-diagnostics.ts'
import type { CaptureEventMap } from '../capture/capture-events.ts'
import { buildSettings } from '../core/build-settings.ts'
import { network } from '../core/network/network.ts'
import { clearStoredSession, storeSession } from '../core/session/stored-session.ts'

import { GatewayRecordingProvider } from './gateway-recording-provider.ts'
import type { CaptureEngine, Hearing } from './hearing.ts'
import { ScriptedGateway, type ScriptedStream } from './test-support/scripted-gateway.ts'

// The waits between two attempts are noted instead of kept.
vi.mock('node:timers/promises')
vi.mock('node:os', async (original) => ({ ...(await original<typeof import('node:os')>()), uptime: () => Date.now() / 1000 }))

class FakeEngine extends EventEmitter<CaptureEventMap> implements CaptureEngine {
  mode: CaptureMode | undefined
  readonly starts: CaptureMode[] = []

  isActive = () => this.mode !== undefined
  configureEchoCancellation = vi.fn()
  watchForModeChanges = vi.fn()
  speakerBacklogMs = () => 7
  captureDiagnostics = () => ({ mode: this.mode }) as AudioCaptureDiagnostics
  start(mode: CaptureMode): void {
    this.mode = mode
    this.starts.push(mode)
  }
  stopCapture(): void {
    this.mode = undefined
  }
  stop(): void {
    this.stopCapture()
  }

  /** Hears something for this long. */
  hear(milliseconds: number): void {
    this.emit('capture:audio', Buffer.alloc(milliseconds * (this.mode === 'mic-and-speaker' ? 64 : 32)))
  }
}

const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }
const NETWORK_TROUBLE = 'There might be an issue with your network. Unable to start recording.'

let gateway: ScriptedGateway
let engine: FakeEngine
let provider: GatewayRecordingProvider
/** What the provider said, in short. */
let told: string[]
/** The time of day, which passes only as a test wishes. */
let now: number
const speakerNaming = {
  noteCaptureMode: vi.fn(),
  noteAudioDelivered: vi.fn(),
  noteDiscontinuity: vi.fn(),
  attribute: vi.fn<(segment: { track: unknown }) => string | undefined>()
}
const selectCapture = vi.fn(() => Promise.resolve({ mode: 'mic-and-speaker' as CaptureMode, topology: 'standard' as const }))

app.setPath('userData', mkdtempSync(join(tmpdir(), 'recording-provider-')))

beforeEach(async () => {
  vi.clearAllMocks()
  speakerNaming.attribute.mockReset()
  for (const wait of [delay, nextTurn]) vi.mocked(wait).mockImplementation(noTime)
  now = 1_800_000_000_000
  vi.spyOn(Date, 'now').mockImplementation(() => now)
  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: 'ann@acme.test' })
  gateway = await ScriptedGateway.open()
  buildSettings.webappUrl = `http://${gateway.host}`
  buildSettings.realtimeHost = gateway.host
  engine = new FakeEngine()
  provider = new GatewayRecordingProvider({ engine, selectCapture, speakerNaming })
  told = []
  provider.on('provider:realtime-transcript', ({ segment, isPartial }) =>
    told.push(`${segment.speaker}: ${segment.text}${isPartial ? '…' : ''}`)
  )
  provider.on('provider:error', ({ type }) => told.push(type))
  provider.on('provider:reconnecting', ({ attempt }) => told.push(`reconnecting ${attempt}`))
  provider.on('provider:reconnect-failed', () => told.push('reconnect failed'))
  provider.on('provider:recording-ended', ({ lacked }) => told.push(lacked ? `ended for want of a ${lacked}` : 'ended'))
})
afterEach(async () => {
  await provider.cleanup()
  gateway.close()
})

const opened = (count: number) => vi.waitFor(() => expect(gateway.streams.filter(({ start }) => start)).toHaveLength(count))
const heard = (text: string) => vi.waitFor(() => expect(told).toContain(text))
const hear = (log = provider.sounds.begin({})) => provider.hear(wishes, log)
interface Start {
  keyterms?: string[]
  /** One that was opened ahead. */
  hearing?: Hearing
  signal?: AbortSignal
}
const start = ({ keyterms, hearing = hear(), signal }: Start = {}) =>
  provider.startRecording({ keyterms, log: hearing.log, hearing }, signal)
const noTime = () => new Promise((resolve) => setImmediate(resolve))
/** How long the provider waited before each attempt. The settings store waits too, but can't be told to stop. */
const waits = () => vi.mocked(delay).mock.calls.flatMap(([ms, , options]) => (options?.signal ? [ms] : []))
const bytesOf = (index: number) => Buffer.concat(gateway.streams[index]?.audio ?? []).length

describe('a recording', () => {
  it('sends what is heard, tells what was said, and ends after the last segment', async () => {
    provider.setTranscriptionPath('gateway-deepgram')
    provider.setGatewayLanguagePreference({ mode: 'multilingual' })
    speakerNaming.attribute.mockImplementation(({ track }) => (track === 1 ? 'Jana' : undefined))
    const hearing = hear()
    const { windowId } = await start({ keyterms: ['Kiroa'], hearing })
    expect(engine.starts).toEqual(['mic-and-speaker'])
    await expect(start({ hearing })).rejects.toThrow('Already recording')
    const { headers, body } = gateway.sessionRequests[0] ?? {}
    expect(headers).toMatchObject({
      authorization: 'Bearer t1',
      'x-kiroa-user-id': 'ann',
      'x-kiroa-org-id': 'acme',
      'x-kiroa-user-email': 'ann@acme.test'
    })
    expect(body).toBe('{"profile":"desktop_meeting"}')
    expect(gateway.lastStream.start).toMatchObject({ provider: 'deepgram', language_mode: 'multilingual', vocabulary: ['Kiroa'] })

    engine.hear(1000)
    await vi.waitFor(() => expect(provider.transcriptPositionMs()).toBe(1000))
    expect(speakerNaming.noteAudioDelivered).toHaveBeenLastCalledWith(expect.objectContaining({ recordingMs: 1000, speakerBacklogMs: 7 }))
    gateway.lastStream.send({
      type: 'status',
      status: 'provider_ready',
      provider_epoch: 3,
      buffered_audio_ms: 0,
      delivery_uncertain_bytes: 0,
      model: 'nova-3'
    })
    gateway.lastStream.segment('   ')
    gateway.lastStream.segment('Hello')
    gateway.onFinalize = (stream) => {
      stream.segment('Good-bye', { track: 1 })
      stream.finalized()
    }
    await heard('Speaker 1: Hello')
    await provider.stopRecording({ windowId })
    expect(told).toEqual(['Speaker 1: Hello', 'Jana: Good-bye', 'ended'])
    expect(bytesOf(0)).toBe(64_000)
    expect(engine.isActive()).toBe(false)
    expect(provider.diagnosticsSnapshot()).toMatchObject({
      captureActive: false,
      transportReason: 'developer_gateway-deepgram',
      endpointHost: gateway.host,
      lastStatus: 'provider_ready',
      providerEpoch: 3,
      openedStreamIds: [gateway.lastStream.address.streamId],
      bytesSent: 64_000,
      droppedEmptySegments: 1
    })
    expect(provider.identityForStream(gateway.lastStream.address.streamId)).toMatchObject({ provider: null, model: 'nova-3' })
    await provider.stopRecording({ windowId })
    expect(told.filter((word) => word === 'ended')).toHaveLength(1)
  })

  it('has the first words, which are said before the gateway answers', async () => {
    gateway.onStart = (stream) => {
      engine.hear(1000)
      expect(stream.audio).toEqual([])
      stream.ready()
    }
    await start()
    engine.hear(500)
    await vi.waitFor(() => expect(bytesOf(0)).toBe(96_000))
    expect(provider.transcriptPositionMs()).toBe(1500)
  })

  it('counts from when it began to hear, also when a busy computer hands over the first sound late', async () => {
    const begunAt = now
    const admit = gateway.onSessionRequest
    gateway.onSessionRequest = (response) => {
      now += 3000
      for (const milliseconds of [1000, 2000]) engine.hear(milliseconds)
      admit(response)
    }
    expect(await start()).toMatchObject({ heardSince: begunAt })
  })

  it('ends when the microphone fails before the gateway answers', async () => {
    gateway.onStart = (stream) => {
      engine.emit('capture:error', new Error('unplugged'))
      stream.ready()
    }
    gateway.onFinalize = (stream) => stream.finalized()
    await start()
    await heard('ended for want of a microphone')
    expect(engine.isActive()).toBe(false)
  })

  it('says so when the last seconds may be missing', async () => {
    gateway.onFinalize = ({ socket }) => socket.terminate()
    await provider.stopRecording(await start())
    expect(told).toEqual(['gateway-finalize-failed', 'ended'])
  })

  it('brings the last segments home when the microphone fails', async () => {
    gateway.onFinalize = (stream) => {
      stream.segment('Good-bye')
      stream.finalized()
    }
    await start()
    engine.emit('capture:error', new Error('unplugged'))
    await heard('ended for want of a microphone')
    expect(told).toEqual(['Speaker 1: Good-bye', 'reconnect failed', 'ended for want of a microphone'])
  })
})

describe('what is heard ahead of a recording', () => {
  const hearAhead = async (earlier?: Hearing) => {
    const hearing = hear(earlier?.log)
    await vi.waitFor(() => expect(engine.isActive()).toBe(true))
    return hearing
  }

  it('is sent first, however much it is, and counts as part of it', async () => {
    vi.mocked(delay).mockImplementation((ms) => new Promise((resolve) => setTimeout(resolve, ms)))
    // An encrypted connection has each piece still to send when the next one comes.
    const socket = vi.spyOn(WebSocket.prototype, 'bufferedAmount', 'get').mockReturnValue(3208)
    const hearing = await hearAhead()
    for (let second = 0; second < 20; second++) engine.hear(1000)
    const before = Date.now()
    expect(gateway.sessionRequests).toEqual([])
    const { heardSince } = await start({ hearing })
    engine.hear(500)
    // Every piece takes its turn, however busy the machine is.
    while (provider.transcriptPositionMs() < 20_500) await new Promise((resolve) => setTimeout(resolve, 10))
    expect(heardSince).toBeLessThanOrEqual(before)
    expect([bytesOf(0), engine.starts.length, told]).toEqual([20_500 * 64, 1, []])
    socket.mockRestore()
  })

  it('is written down after the microphone was closed, which stays closed', async () => {
    const hearing = await hearAhead()
    engine.hear(1000)
    hearing.close()
    await start({ hearing })
    await heard('ended')
    expect([bytesOf(0), engine.starts.length, engine.isActive()]).toEqual([64_000, 1, false])
  })

  it('is followed by what the microphone hears when it is opened again', async () => {
    const earlier = await hearAhead()
    engine.hear(1000)
    earlier.close()
    const hearing = await hearAhead(earlier)
    await start({ hearing })
    engine.hear(500)
    await vi.waitFor(() => expect([bytesOf(0), bytesOf(1)]).toEqual([64_000, 32_000]))
  })

  it('belongs to the next recording while the last one still gets its last segments', async () => {
    const first = await start()
    gateway.onFinalize = () => {}
    const stopping = provider.stopRecording(first)
    const hearing = await hearAhead()
    engine.hear(1000)
    await vi.waitFor(() => expect(gateway.lastStream.isFinalizing).toBe(true))
    gateway.lastStream.finalized()
    await stopping
    await start({ hearing })
    await vi.waitFor(() => expect([bytesOf(0), bytesOf(1)]).toEqual([0, 64_000]))
  })
})

describe('a start', () => {
  const refuseSession = (body: string, status = 200) => {
    gateway.onSessionRequest = (response) => void response.writeHead(status).end(body)
  }

  it.each([
    ['a page instead of a session', () => refuseSession('<html>', 502)],
    ['half a session', () => refuseSession('{"success":true,"session":"s"}')],
    ['a refusal', () => refuseSession('{"success":false,"code":"invalid_authentication","message":"No"}', 401)]
  ])('fails on %s, and keeps what was heard for another start', async (_, prepare) => {
    const { onSessionRequest } = gateway
    prepare()
    const hearing = hear()
    await vi.waitFor(() => expect(engine.isActive()).toBe(true))
    engine.hear(1000)
    await expect(start({ hearing })).rejects.toThrow(NETWORK_TROUBLE)
    expect([told, provider.isRecordingActive()]).toEqual([[], false])

    gateway.onSessionRequest = onSessionRequest
    await start({ hearing })
    await vi.waitFor(() => expect(gateway.lastStream.audio.map(({ length }) => length)).toEqual([64_000]))
  })

  it('needs no gateway: that gets what was said as soon as it is there', async () => {
    const { onStart } = gateway
    gateway.onStart = ({ socket }) => socket.close(1013)
    const recording = await start()
    expect(told).toEqual([])
    engine.hear(1000)
    await heard('reconnecting 2')
    gateway.onStart = onStart
    await vi.waitFor(() => expect(gateway.lastStream.audio).toHaveLength(1))
    await provider.stopRecording(recording)
    expect(gateway.lastStream.audio.map(({ length }) => length)).toEqual([64_000])
    expect(gateway.lastStream.start?.timeline_offset_ms).toBe(0)
    expect(told.filter((event) => !event.startsWith('reconnect'))).toEqual(['ended'])
  })

  it.each(['', 'alive'])('goes on after a heartbeat of the gateway that nobody asked for: "%s"', async (heartbeat) => {
    await start()
    engine.hear(1000)
    await vi.waitFor(() => expect(provider.transcriptPositionMs()).toBe(1000))
    gateway.lastStream.socket.pong(heartbeat)
    await new Promise((resolve) => setTimeout(resolve, 50))
    for (let second = 0; second < 6; second++) engine.hear(1000)
    await vi.waitFor(() => expect(provider.transcriptPositionMs()).toBe(7000))
    expect(told).toEqual([])
  })

  it('asks for its session while it chooses what to hear', async () => {
    selectCapture.mockImplementationOnce(async () => {
      await vi.waitFor(() => expect(gateway.sessionRequests).toHaveLength(1))
      return { mode: 'mic-only', topology: 'standard' }
    })
    await start()
    expect(gateway.lastStream.start?.audio.channels).toBe(1)
  })

  it('asks for a sign-in', async () => {
    clearStoredSession()
    await expect(start()).rejects.toThrow('No auth session — user must be logged in to start recording')
  })

  it('fails when the gateway’s refusal comes in one piece with ready', async () => {
    gateway.onStart = (stream) =>
      stream.send(
        { type: 'ready', protocol_version: 1, provider_epoch: 0, track_count: 2 },
        { type: 'error', code: 'provider_quota_exhausted', retryable: false }
      )
    await expect(start()).rejects.toThrow(NETWORK_TROUBLE)
    expect(provider.isRecordingActive()).toBe(false)
    expect(told).toEqual(['gateway-stream-failed', 'ended'])
  })

  it('fails with the microphone’s own error', async () => {
    vi.spyOn(engine, 'start').mockImplementation(() => {
      throw new Error('No microphone')
    })
    await expect(start()).rejects.toThrow('No microphone')
    expect(provider.isRecordingActive()).toBe(false)
    expect(gateway.streams).toEqual([])
  })

  it.each([
    ['the sound devices', () => void selectCapture.mockReturnValueOnce(new Promise(() => {})), () => selectCapture.mock.calls.length],
    ['the backend', () => void (gateway.onSessionRequest = () => {}), () => gateway.sessionRequests.length],
    ['the gateway', () => void (gateway.onStart = () => {}), () => gateway.streams.filter(({ start }) => start).length]
  ])('gives up at once while it waits for %s', async (_, stall, isWaiting) => {
    stall()
    const cancel = new AbortController()
    const hearing = hear()
    const starting = start({ hearing, signal: cancel.signal })
    await vi.waitFor(() => expect(isWaiting()).toBe(1))
    cancel.abort()
    await expect(starting).rejects.toThrow('The recording was stopped before it had started')
    expect(told).toEqual([])
    hearing.close()

    gateway.onSessionRequest = (response) => void response.end('{"success":true,"session":"s","expiresAt":1}')
    gateway.onStart = (stream) => stream.ready()
    await start()
    expect(engine.isActive()).toBe(true)
  })
})

describe('a lost stream', () => {
  it('is replaced where the recording has come to, and nothing is sent twice', async () => {
    const reconnected = vi.fn()
    provider.on('provider:reconnected', reconnected)
    await start()
    engine.hear(1500)
    await vi.waitFor(() => expect(bytesOf(0)).toBe(96_000))
    gateway.lastStream.segment('One')
    await heard('Speaker 1: One')
    gateway.lastStream.socket.close(4401)
    await vi.waitFor(() => expect(reconnected).toHaveBeenCalledOnce())
    expect(waits()).toEqual([2000])
    expect(gateway.sessionRequests).toHaveLength(2)
    const [first, second] = gateway.streams
    expect(second?.start).toMatchObject({ timeline_offset_ms: 1500, recording_id: first?.start?.recording_id })
    expect(second?.address.streamId).not.toBe(first?.address.streamId)

    // A sentence that is saved beyond the audio that was sent moves the next stream further on.
    for (const track of [0, 1] as const)
      provider.notePersistedFinal({
        window: { streamId: second?.address.streamId ?? '', providerEpoch: 0, track, windowSequence: 0 },
        endMs: 1800
      })
    engine.hear(100)
    await vi.waitFor(() => expect(provider.diagnosticsSnapshot().timelineOffsetMs).toBe(1600))
    second?.socket.terminate()
    await opened(3)
    expect(gateway.lastStream.start?.timeline_offset_ms).toBe(1800)
    expect(provider.coverageSnapshot()).toMatchObject({
      persisted: [
        [0, 1800],
        [1, 1800]
      ],
      lastHandoffMs: 0,
      unhandedAudioMsTotal: 1600
    })
    expect(told).toEqual(['Speaker 1: One', 'reconnecting 1', 'reconnecting 1'])
  })

  it('is looked for until the backend refuses it for good', async () => {
    await start()
    const refusals = ['session_unavailable', 'cross_tenant_mismatch']
    gateway.onSessionRequest = (response) => void response.end(JSON.stringify({ success: false, code: refusals.shift() }))
    gateway.lastStream.socket.terminate()
    await heard('ended')
    expect(told).toEqual(['reconnecting 1', 'reconnecting 2', 'gateway-stream-failed', 'ended'])
    expect(engine.isActive()).toBe(false)
  })

  it('is looked for ever more rarely while the gateway is away for hours, and at once when the network is back', async () => {
    const hours = 3 * 3_600_000
    let passedMs = 0
    const clock = performance.now.bind(performance)
    const mockedClock = vi.spyOn(performance, 'now').mockImplementation(() => clock() + passedMs)
    onTestFinished(() => mockedClock.mockRestore())
    const hoursLater = new Promise<void>((resolve) => {
      vi.mocked(delay).mockImplementation((ms = 0, _, options) => {
        if (options?.signal) passedMs += ms
        if (passedMs < hours) return noTime()
        resolve()
        return new Promise(() => {})
      })
    })
    await start()
    const admit = gateway.onSessionRequest
    gateway.onSessionRequest = (response) => void response.writeHead(503).end()
    gateway.lastStream.socket.terminate()
    await hoursLater
    expect(waits().slice(0, 6)).toEqual([2000, 4000, 8000, 8000, 8000, 8000])
    const lastHour = waits().slice(-25).map(Number)
    expect(Math.min(...lastHour)).toBeGreaterThan(55_000)
    expect(Math.max(...lastHour)).toBeLessThanOrEqual(120_000)
    // Not all apps come at the same moment.
    expect(new Set(lastHour).size).toBe(25)
    gateway.onSessionRequest = admit
    vi.mocked(delay).mockImplementation(noTime)
    network.noteOnline()
    await opened(2)
  })

  it('hands its last sentence to the next one, where it can come right behind ready', async () => {
    await start()
    gateway.onStart = (stream) => {
      stream.ready()
      stream.segment('One')
    }
    gateway.lastStream.socket.terminate()
    await heard('Speaker 1: One')
    expect(told).toEqual(['reconnecting 1', 'Speaker 1: One'])
  })

  it('keeps the sentence in which it broke off as far as it was heard, unless the gateway still brings the whole', async () => {
    await start()
    gateway.lastStream.segment('We', { is_final: false })
    gateway.lastStream.segment('We have twenty', { is_final: false })
    gateway.lastStream.segment(' ', { is_final: false })
    gateway.lastStream.segment('Can you', { is_final: false, track: 1 })
    await heard('Speaker 2: Can you…')
    const [{ address }] = gateway.streams as [ScriptedStream]
    gateway.onStart = (stream) => {
      stream.ready()
      stream.segment('twenty', { is_final: false, start_ms: 500 })
      stream.segment('Good', { is_final: false, end_ms: 1500 })
      stream.segment('Can you tell me more?', { track: 1, stream_id: address.streamId })
      stream.segment('Good-bye', { end_ms: 1800 })
    }
    gateway.lastStream.socket.terminate()
    await heard('Speaker 1: Good-bye')
    expect(told.slice(3)).toEqual([
      'reconnecting 1',
      'Speaker 1: Good…',
      'Speaker 2: Can you tell me more?',
      'Speaker 1: We have twenty',
      'Speaker 1: Good-bye'
    ])
  })

  it('lets the next one go on in the midst of a sentence, and tells nobody of the words that it heard once more', async () => {
    const spans: [string, number, number][] = []
    provider.on('provider:realtime-transcript', ({ segment: { text, startTime, endTime } }) => spans.push([text, startTime, endTime]))
    await start()
    gateway.lastStream.segment('The price', { start_ms: 100, end_ms: 900 })
    gateway.lastStream.segment('Yes', { start_ms: 100, end_ms: 400, track: 1 })
    await heard('Speaker 2: Yes')
    const [{ address }] = gateway.streams as [ScriptedStream]
    gateway.onStart = (stream) => {
      stream.ready()
      stream.segment('price', { is_final: false, start_ms: 500, end_ms: 950 })
      stream.segment('price', { start_ms: 500, end_ms: 900 })
      stream.segment('is for twenty people', { start_ms: 850, end_ms: 2000, window_sequence: 1 })
      stream.segment('Good', { start_ms: 500, end_ms: 800, track: 1 })
      stream.segment('Well', { start_ms: 20, end_ms: 90, stream_id: address.streamId, window_sequence: 1 })
    }
    gateway.lastStream.socket.terminate()
    await heard('Speaker 1: Well')
    expect(spans.slice(2)).toEqual([
      ['is for twenty people', 900, 2000],
      ['Good', 500, 800],
      ['Well', 20, 90]
    ])
  })

  it.each(['first', 'last'])('writes each word down once when the broken one has read on, and its sentence comes %s', async (place) => {
    const timed = (...said: [string, number, number][]) => ({
      words: said.map(([word, start_ms, end_ms]) => ({ word, start_ms, end_ms, confidence: null })),
      start_ms: said[0]![1],
      end_ms: said.at(-1)![2]
    })
    await start()
    const [{ address }] = gateway.streams as [ScriptedStream]
    gateway.onStart = (stream) => {
      stream.ready()
      const sendOld = () =>
        stream.segment('The price is', { ...timed(['the', 0, 200], ['price', 200, 600], ['is', 600, 800]), stream_id: address.streamId })
      if (place === 'first') sendOld()
      stream.segment('Price is for twenty.', timed(['price', 210, 600], ['is', 600, 810], ['for', 810, 1000], ['twenty', 1000, 1500]))
      if (place === 'last') sendOld()
      stream.segment('Good-bye', { start_ms: 1600, end_ms: 1800, window_sequence: 1 })
    }
    gateway.lastStream.socket.terminate()
    await heard('Speaker 1: Good-bye')
    const sentences = told.filter((text) => text.startsWith('Speaker')).slice(0, -1)
    expect(sentences).toEqual(
      place === 'first' ? ['Speaker 1: The price is', 'Speaker 1: for twenty'] : ['Speaker 1: Price is for twenty.', 'Speaker 1: the']
    )
  })

  it('keeps that sentence also at the end of the app', async () => {
    await start()
    gateway.lastStream.segment('We have twenty', { is_final: false })
    await heard('Speaker 1: We have twenty…')
    await provider.cleanup()
    expect(told.at(-1)).toBe('Speaker 1: We have twenty')
  })

  it('leaves to the next start of the app what it still has to read when it quits', async () => {
    vi.mocked(delay).mockImplementation((ms) => new Promise((resolve) => setTimeout(resolve, ms)))
    const hearing = hear()
    await start({ hearing })
    engine.hear(100)
    await vi.waitFor(() => expect([bytesOf(0), hearing.log.isEmpty]).toEqual([6400, true]))
    const now = performance.now.bind(performance)
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 20_000)
    onTestFinished(() => clock.mockRestore())
    const isOver = provider.cleanup()
    engine.hear(20_000)
    await isOver
    expect([bytesOf(0), hearing.log.lengthMs, engine.isActive()]).toEqual([6400, 20_000, false])
  })

  it('tells what keeps sound from being written down, and leaves no stream open', async () => {
    const admit = gateway.onSessionRequest
    gateway.onSessionRequest = (response) => void response.writeHead(503).end()
    expect(await provider.findNeed()).toBe('connection')
    gateway.onSessionRequest = admit
    expect(await provider.findNeed()).toBeUndefined()
    await once(gateway.lastStream.socket, 'close')
    expect(engine.starts).toEqual([])
    gateway.onStart = (stream) => stream.send({ type: 'error', code: 'provider_quota_exhausted', retryable: false })
    expect(await provider.findNeed()).toBeNull()
    gateway.onSessionRequest = (response) => void response.writeHead(401).end()
    expect(await provider.findNeed()).toBe('sign-in')
  })
})

describe('a change of the sound devices', () => {
  it('keeps the last segments and goes on with the other number of channels', async () => {
    await start()
    engine.hear(500)
    gateway.onFinalize = (stream) => {
      stream.segment('Before')
      stream.finalized()
    }
    engine.emit('capture:mode-change-requested', { mode: 'mic-only' })
    await opened(2)
    await vi.waitFor(() => expect(engine.starts).toEqual(['mic-and-speaker', 'mic-only']))
    expect(told).toEqual(['Speaker 1: Before'])
    expect(gateway.lastStream.start).toMatchObject({ timeline_offset_ms: 500, audio: { channels: 1 } })
    expect(provider.diagnosticsSnapshot()).toMatchObject({
      audioMode: 'mic-only',
      rollovers: [{ fromChannels: 2, toChannels: 1, status: 'succeeded' }]
    })
  })
})
