/*
 * Runs `GatewayStream` over real local WebSocket connections and checks what its owner sees: the
 * promises of `connect()` and `finalize()`, the emitted events and the frames that arrive at the
 * other end. A test first sets the gateway's hooks (`onOpen`, `onStart`, `onFinalize`) to script
 * its answers, then opens a stream and drives it. The gateway and the list of opened streams are
 * shared state, renewed and emptied around each test. Where a limit is too long to wait for, the
 * test shortens it by an option or fakes just the timer function concerned, so that network
 * traffic keeps flowing.
 */
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { GatewayStream, type GatewayStreamOptions } from './gateway-stream.ts'
import { ScriptedGateway } from './test-support/scripted-gateway.ts'

/**
 * Replaced before each test, so a hook set in one test doesn't reach the next. `openStream` reads
 * its host when called and therefore works only inside a test.
 */
let gateway: ScriptedGateway
const opened: GatewayStream[] = []

/**
 * Builds a stream without connecting it, so a test can still add listeners or fake timers. The
 * given options are spread last and win over the defaults.
 */
function openStream(options: Partial<GatewayStreamOptions> = {}) {
  const stream = new GatewayStream({
    gatewayUrl: `ws://${gateway.host}`,
    sealedSession: 'sealed+/=',
    streamId: 'str-1',
    recordingId: 'rec-1',
    channels: 2,
    timelineOffsetMs: () => 0,
    vocabulary: [],
    ...options
  })
  opened.push(stream)
  const failures = vi.fn()
  // The listener is in place before `connect()`, so the earliest failure is counted too. Copying
  // the three fields gives plain objects that can be compared exactly.
  stream.on('gateway:failure', ({ code, retryable, message }) => failures({ code, retryable, message }))
  return { stream, failures }
}

beforeEach(async () => {
  gateway = await ScriptedGateway.open()
})
afterEach(() => {
  vi.useRealTimers()
  // `splice(0)` empties the list while handing over its streams. They close before the gateway
  // does, and `close()` removes their listeners, so the gateway's end isn't reported to them.
  // Closing a stream twice, or one that never connected, does nothing.
  for (const stream of opened.splice(0)) stream.close()
  gateway.close()
})

describe('connect', () => {
  it('introduces the stream and resolves once audio is taken', async () => {
    const { stream, failures } = openStream({
      timelineOffsetMs: () => 61_250,
      providerPreference: { provider: 'deepgram', model: 'nova-3' },
      languagePreference: { mode: 'single', code: 'pt-BR' },
      vocabulary: [' Kiroa ', '  ']
    })
    const connecting = stream.connect()
    // `connect()` has run up to its first wait, so the socket exists but is still connecting.
    // Audio is dropped here and not queued, which is why the gateway later holds `speech` alone.
    expect(stream.sendAudio(Buffer.alloc(64))).toBe(false)
    await connecting
    expect(stream.isReady).toBe(true)
    expect(stream.sendAudio(Buffer.from('speech'))).toBe(true)
    await vi.waitFor(() => expect(gateway.lastStream.audio).toEqual([Buffer.from('speech')]))
    // The session travels in the URL, where `+`, `/` and `=` can change meaning. It has to come
    // out unchanged.
    expect(gateway.lastStream.address).toEqual({ streamId: 'str-1', session: 'sealed+/=' })
    expect(gateway.lastStream.start).toEqual({
      type: 'start',
      protocol_version: 1,
      stream_id: 'str-1',
      profile: 'desktop_meeting',
      audio: { encoding: 'pcm_s16le', sample_rate_hz: 16_000, channels: 2 },
      timeline_offset_ms: 61_250,
      recording_id: 'rec-1',
      provider: 'deepgram',
      model: 'nova-3',
      language_mode: 'single',
      language_code: 'pt-BR',
      vocabulary: ['Kiroa']
    })
    expect(failures).not.toHaveBeenCalled()
  })

  // The close handler turns the code into a failure, and reporting that both emits it and rejects
  // the wait for `ready`. 4401 and 4403 have meanings of their own; 1011 stands for the codes that
  // fall through to `socket_closed`.
  it.each([
    [4401, { code: 'session_expired', retryable: true }],
    [4403, { code: 'session_invalid', retryable: false }],
    [1011, { code: 'socket_closed', retryable: true, message: 'Gateway closed the socket (code 1011)' }]
  ])('fails when the socket is closed with %d', async (code, failure) => {
    gateway.onStart = ({ socket }) => socket.close(code)
    const { stream, failures } = openStream()
    await expect(stream.connect()).rejects.toMatchObject(failure)
    expect(failures).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(failure))
  })

  // `retryable` is taken from the frame and not looked up by code, so a code the client doesn't
  // know still tells the owner whether to try again.
  it.each([
    ['invalid_start', false],
    ['a_code_of_tomorrow', true]
  ])('fails with the gateway’s own error %s', async (code, retryable) => {
    gateway.onStart = (stream) => stream.send({ type: 'error', code, retryable })
    const { stream } = openStream()
    await expect(stream.connect()).rejects.toMatchObject({ code, retryable, message: `Gateway error: ${code}` })
  })

  it('hears what the gateway says before it is asked', async () => {
    // With `onStart` silent, the answer can only come from `onOpen`, possibly before `connect()`
    // has begun to wait for `ready`. It therefore checks `#ready` and `#failure` first; otherwise
    // it could wait for a frame that has already come.
    gateway.onStart = () => {}
    gateway.onOpen = (stream) => stream.send({ type: 'error', code: 'provider_throttled', retryable: true })
    await expect(openStream().stream.connect()).rejects.toMatchObject({ code: 'provider_throttled' })
    gateway.onOpen = (stream) => stream.ready()
    await openStream().stream.connect()
  })

  it('doesn’t take a stream for good whose end arrives in one piece with ready', async () => {
    const ready = { type: 'ready', protocol_version: 1, provider_epoch: 0, track_count: 2 } as const
    // `ready` ends the wait without a failure. That `connect()` still rejects is due to its second
    // look at `#failure` and `isReady` afterwards.
    gateway.onStart = (stream) => stream.send(ready, { type: 'error', code: 'provider_auth_failed', retryable: false })
    await expect(openStream().stream.connect()).rejects.toMatchObject({ code: 'provider_auth_failed', retryable: false })
    gateway.onStart = (stream) => {
      stream.send(ready)
      stream.socket.close(1011)
    }
    // Either the close has been handled and its failure is thrown, or the socket is merely no
    // longer open and `connect()` makes a failure itself. Both carry this code.
    await expect(openStream().stream.connect()).rejects.toMatchObject({ code: 'socket_closed' })
  })

  it('gives up when the socket doesn’t open in time', async () => {
    // Accepts the TCP connection but never answers the WebSocket handshake, so the socket stays
    // connecting. Port 0 lets the system pick a free port, known only once the server listens.
    const silent = createServer().listen(0, '127.0.0.1')
    await once(silent, 'listening')
    const { stream, failures } = openStream({
      gatewayUrl: `ws://127.0.0.1:${(silent.address() as AddressInfo).port}`,
      openTimeoutMs: 30
    })
    await expect(stream.connect()).rejects.toMatchObject({
      code: 'connect_timeout',
      retryable: true,
      message: 'Gateway handshake timed out after 30ms'
    })
    // A timeout while opening only rejects `connect()`. The one while waiting for `ready` is also
    // emitted as a failure, as the next test shows.
    expect(failures).not.toHaveBeenCalled()
    silent.close()
  })

  it('gives up when ready doesn’t come in time', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // The stream arms its `ready` timer in the same turn in which it sends the start frame. Once
    // that frame has arrived, the fake clock can be moved without missing the timer.
    const started = new Promise<void>((resolve) => (gateway.onStart = () => resolve()))
    const { stream, failures } = openStream()
    const connecting = stream.connect()
    await started
    vi.advanceTimersByTime(10_000)
    await expect(connecting).rejects.toMatchObject({ message: 'Gateway did not send ready within 10000ms' })
    expect(failures).toHaveBeenCalledOnce()
  })

  it('fails at once when the stream is closed, whatever it waits for', async () => {
    const opening = openStream().stream
    const early = opening.connect()
    opening.close()
    await expect(early).rejects.toThrow('closed locally')

    gateway.onStart = () => {}
    const { stream, failures } = openStream()
    const late = stream.connect()
    // Once the start frame is here, the stream has left the wait for `open` and is in the one for
    // `ready`, the second wait that `close()` must end.
    await vi.waitFor(() => expect(gateway.streams.at(-1)?.start).toBeDefined())
    stream.close()
    stream.close()
    await expect(late).rejects.toThrow('closed locally')
    expect(failures).not.toHaveBeenCalled()
  })
})

describe('an open stream', () => {
  it('passes segments and status on and keeps the highest handoff', async () => {
    const { stream } = openStream()
    const segments = vi.fn()
    const statuses = vi.fn()
    stream.on('gateway:segment', ({ text }) => segments(text))
    stream.on('gateway:status', ({ status }) => statuses(status))
    await stream.connect()
    gateway.lastStream.socket.send(Buffer.from('not for us'))
    gateway.lastStream.segment('one', { unacknowledged_handoff_ms: 500 })
    gateway.lastStream.segment('two', { unacknowledged_handoff_ms: 300 })
    gateway.lastStream.segment('three')
    gateway.lastStream.send({
      type: 'status',
      status: 'provider_ready',
      provider_epoch: 1,
      buffered_audio_ms: 0,
      delivery_uncertain_bytes: 0
    })
    // The status was sent last and frames arrive in order, so the segments have been handled by
    // now.
    await vi.waitFor(() => expect(statuses).toHaveBeenCalledExactlyOnceWith('provider_ready'))
    expect(segments.mock.calls).toEqual([['one'], ['two'], ['three']])
    // The highest value stays: 500, then max(300, 500) = 500.
    expect(stream.unacknowledgedHandoffMs).toBe(500)
  })

  it('tells which audio the gateway has read, and not what only waits at its door', async () => {
    const { stream } = openStream()
    let taken = 0
    stream.on('gateway:audio-taken', (count) => (taken += count))
    await stream.connect()
    const send = (count: number) => Array.from({ length: count }, () => stream.sendAudio(Buffer.alloc(6400)))
    // The first piece sends a ping naming 1; the other two wait for its answer. That pong counts 1
    // and triggers a ping naming 3, whose pong adds 2.
    send(3)
    await vi.waitFor(() => expect(taken).toBe(3))
    // Pausing stops only the gateway's reading. Its segment still gets through, which shows that a
    // live connection alone doesn't count audio as taken.
    gateway.lastStream.socket.pause()
    send(5)
    gateway.lastStream.segment('Hello')
    await once(stream, 'gateway:segment')
    expect(taken).toBe(3)
    gateway.lastStream.socket.resume()
    await vi.waitFor(() => expect(taken).toBe(8))
  })

  it('reports its first failure only, and stays open after an undecodable frame', async () => {
    const { stream, failures } = openStream()
    const closed = once(stream, 'gateway:closed')
    await stream.connect()
    gateway.lastStream.send('{')
    gateway.lastStream.send({ type: 'error', code: 'internal_error', retryable: true })
    await vi.waitFor(() => expect(failures).toHaveBeenCalled())
    expect(stream.isReady).toBe(true)
    // Ends the connection without a close frame, which is reported as code 1006 with an empty
    // reason. The failure made from it isn't emitted, because the undecodable frame was first.
    gateway.lastStream.socket.terminate()
    expect(await closed).toEqual([{ code: 1006, reason: '' }])
    expect(stream.isReady).toBe(false)
    expect(failures.mock.calls).toEqual([
      [{ code: 'decode_failed', retryable: false, message: 'Undecodable gateway frame: malformed_json' }]
    ])
  })

  it('fails for good when the connection stalls', async () => {
    const { stream, failures } = openStream({ maxBufferedBytes: 1000 })
    await stream.connect()
    gateway.lastStream.socket.pause()
    const chunk = Buffer.alloc(256 * 1024)
    // The limit is checked before a chunk is handed over, so one of 262,144 bytes can pass a limit
    // of 1000. The loop ends when a later call finds too much still buffered.
    while (stream.sendAudio(chunk));
    expect(failures).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ code: 'backpressure_stalled', retryable: true }))
    gateway.lastStream.socket.resume()
    await vi.waitFor(() => expect(gateway.lastStream.audio.length).toBeGreaterThan(0))
    // The stall is final even after the gateway reads again: a chunk was dropped, and later audio
    // would follow a gap.
    expect(stream.sendAudio(Buffer.alloc(64))).toBe(false)
  })

  it('learns what the gateway has read of hundreds of small pieces sent at once, and is not taken for an attacker', async () => {
    const { stream, failures } = openStream()
    let takenCount = 0
    stream.on('gateway:audio-taken', (count: number) => (takenCount += count))
    await stream.connect()
    // The loop leaves no room for a pong, so only the first piece pings. Its answer brings one
    // more ping naming 500, and the counts are 1 and 499.
    for (let count = 0; count < 500; count++) stream.sendAudio(Buffer.alloc(640))
    await vi.waitFor(() => expect(takenCount).toBe(500))
    expect(failures).not.toHaveBeenCalled()
  })

  it('fails when the gateway answers no ping for 20 seconds, though the connection stands', async () => {
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
    const { stream, failures } = openStream()
    await stream.connect()
    const { socket } = gateway.lastStream
    // Twelve rounds are more than the ten unanswered pings allowed, so this passes only if each
    // pong resets the count.
    for (let count = 0; count < 12; count++) {
      const ping = once(socket, 'ping')
      vi.advanceTimersByTime(2000)
      await ping
      // Another round trip, so that the pong is here.
      gateway.lastStream.segment(`${count}`)
      await once(stream, 'gateway:segment')
    }
    expect(failures).not.toHaveBeenCalled()
    socket.pause()
    // Ten ticks raise the count of unanswered pings to 10, which is still allowed. The eleventh, 2
    // seconds later, finds the limit reached and fails.
    vi.advanceTimersByTime(20_000)
    expect(failures).not.toHaveBeenCalled()
    vi.advanceTimersByTime(2000)
    expect(failures).toHaveBeenCalledExactlyOnceWith({ code: 'socket_closed', retryable: true, message: 'Gateway answers no ping' })
    // There are no last segments to wait for.
    await stream.finalize()
  })
})

describe('finalize', () => {
  it('waits for the last segments and takes no more audio', async () => {
    const { stream } = openStream()
    const segments = vi.fn()
    stream.on('gateway:segment', ({ text }) => segments(text))
    gateway.onFinalize = (late) => {
      // An error after `finalize` is reported but doesn't end the wait, since segments may still
      // follow it.
      late.send({ type: 'error', code: 'internal_error', retryable: true })
      late.segment('Good-bye')
      setTimeout(() => late.finalized(), 20)
    }
    await stream.connect()
    // Both calls share one promise, and one finalize frame goes out. Audio is refused from the
    // moment that promise exists.
    const both = [stream.finalize(), stream.finalize()]
    expect(stream.sendAudio(Buffer.alloc(64))).toBe(false)
    await Promise.all(both)
    expect(segments).toHaveBeenCalledExactlyOnceWith('Good-bye')
  })

  it('waits on as long as sentences still come', async () => {
    gateway.onFinalize = (stream) => {
      // Segments come at 50 to 300 ms and the end at 350, past the limit of 200. Each segment
      // restarts the timer, so the last one moves the deadline to about 500 ms.
      for (let count = 1; count <= 6; count++) setTimeout(() => stream.segment(`${count}`), count * 50)
      setTimeout(() => stream.finalized(), 350)
    }
    const { stream, failures } = openStream({ finalizeTimeoutMs: 200 })
    await stream.connect()
    await stream.finalize()
    expect(failures).not.toHaveBeenCalled()
  })

  it('sends nothing on a stream that was never ready', async () => {
    gateway.onStart = () => {}
    const { stream } = openStream()
    // This connection is rejected only when the stream is closed after the test; without the catch
    // that would be an unhandled rejection.
    stream.connect().catch(() => {})
    await vi.waitFor(() => expect(gateway.streams.at(-1)?.start).toBeDefined())
    await stream.finalize()
    expect(gateway.lastStream.isFinalizing).toBe(false)
  })

  it('fails when the socket closes first, when time is up, and when the stream is closed', async () => {
    // Even a normal close, code 1000, is a failure here, because the last segments may be lacking.
    gateway.onFinalize = ({ socket }) => socket.close(1000)
    const dropped = openStream()
    await dropped.stream.connect()
    const incomplete = {
      code: 'finalize_incomplete',
      retryable: false,
      message: 'Gateway closed (code 1000) after finalize but before finalized'
    }
    await expect(dropped.stream.finalize()).rejects.toMatchObject(incomplete)
    expect(dropped.failures).toHaveBeenCalledExactlyOnceWith(incomplete)

    gateway.onFinalize = () => {}
    const late = openStream({ finalizeTimeoutMs: 30 })
    await late.stream.connect()
    await expect(late.stream.finalize()).rejects.toMatchObject({
      code: 'finalize_timeout',
      message: 'Gateway did not finalize within 30ms'
    })

    const closed = openStream()
    await closed.stream.connect()
    // Not awaited yet: `close()` has to come while the wait for `finalized` is pending. It rejects
    // that wait without emitting a failure.
    const finalizing = closed.stream.finalize()
    closed.stream.close()
    await expect(finalizing).rejects.toThrow('Gateway stream was closed locally before finalized')
    expect(closed.failures).not.toHaveBeenCalled()
  })
})
