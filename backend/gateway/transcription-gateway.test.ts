/*
 * Runs the transcription gateway over real WebSockets, with synthetic speech, broken protocol,
 * troubles on request and absent programs. Each Client collects the frames it gets, and the tests
 * wait for a frame or for the close code before they compare. One backend serves all tests but the
 * last, which starts its own. Clients are put in a shared list and terminated after each test, so
 * that no open stream catches a trouble meant for another.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { decodeServerMessage, type SegmentFrame, type ServerFrame } from '#packages/transcription-protocol/index.ts'
import { type Backend, startBackend } from '../start-backend.ts'

/**
 * A start that the gateway accepts as it stands; the tests change single fields of it to break a
 * rule or to open another stream.
 */
const START = {
  type: 'start',
  protocol_version: 1,
  stream_id: 'str-1',
  profile: 'desktop_meeting',
  audio: { encoding: 'pcm_s16le', sample_rate_hz: 16_000, channels: 2 },
  timeline_offset_ms: 0,
  recording_id: 'rec-1'
}
const FINALIZE = { type: 'finalize', stream_id: 'str-1' }
/**
 * Counted in samples of one track.
 */
const SECOND = 16_000

let backend: Backend
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend.close())
afterEach(() => {
  // The splice empties the list as well, so no socket is terminated again after a later test.
  for (const { socket } of clients.splice(0)) socket.terminate()
})

const clients: Client[] = []

/** One stream's client, which keeps to no rules. */
class Client {
  readonly frames: ServerFrame[] = []
  readonly socket: WebSocket
  /**
   * Resolves to the close code, and is set up at once so that a close before anybody waits for it
   * isn't lost.
   */
  readonly closed: Promise<number>

  /**
   * A fresh session is issued for each client by default, as a session opens one stream only. It
   * comes from the same backend that the client connects to.
   */
  constructor({ of = backend, streamId = 'str-1', session = of.transcriptionSessions.issue({ userId: 'mara' }).secret } = {}) {
    this.socket = new WebSocket(`${of.origin.replace('http', 'ws')}/parties/transcription/${streamId}?session=${session}`)
    this.closed = once(this.socket, 'close').then(([code]) => code as number)
    // Without a listener an error event would be thrown and end the test run, also where a broken
    // connection is what the test wants.
    this.socket.on('error', () => {})
    this.socket.on('message', (data: Buffer) => {
      const message = decodeServerMessage(data.toString())
      if (!message.ok) throw new Error(message.detail)
      this.frames.push(message.frame)
    })
    clients.push(this)
  }

  async send(...messages: (object | string | Buffer)[]): Promise<void> {
    if (this.socket.readyState === WebSocket.CONNECTING) await once(this.socket, 'open')
    // Strings and buffers go out as they are, which lets a test send broken JSON or raw audio.
    for (const message of messages)
      this.socket.send(Buffer.isBuffer(message) || typeof message === 'string' ? message : JSON.stringify(message))
  }

  async receive<Type extends ServerFrame['type']>(type: Type): Promise<Extract<ServerFrame, { type: Type }>> {
    // Looks through all frames so far and takes the first of its type, so a frame that came before
    // the call counts, and a second call finds the same one.
    const find = () => this.frames.find((frame): frame is Extract<ServerFrame, { type: Type }> => frame.type === type)
    return await vi.waitFor(() => find() ?? expect.fail(`No ${type} came`), { timeout: 10_000 })
  }

  async start(changes: Partial<typeof START> = {}): Promise<void> {
    await this.send({ ...START, ...changes })
    await this.receive('ready')
  }

  get finals(): SegmentFrame[] {
    return this.frames.filter((frame) => frame.type === 'segment').filter((segment) => segment.is_final)
  }
}

/** Speaks on the given tracks, each from its second on, in chunks as a client captures them. */
function speak(...voices: { text: string; track: 0 | 1; atSecond: number; voice?: string }[]): Buffer[] {
  const tracks = voices.map(({ text, track, atSecond, voice = 'rms' }) => {
    // The text and the voice reach the shell as $0 and $1 and not as part of the script, so quotes
    // in them do no harm.
    const wave = execFileSync('sh', ['-c', 'flite -voice "$1" -t "$0" -o /dev/stdout | sox -t wav - -t raw -r 16000 -', text, voice])
    return { wave, track, start: atSecond * SECOND }
  })
  // In samples: the waves hold two bytes for each.
  const length = Math.max(...tracks.map(({ wave, start }) => start + wave.length / 2))
  // A second of silence follows the last word, which lets the utterance end. Each moment takes
  // four bytes, two for either track.
  const sound = Buffer.alloc((length + SECOND) * 4)
  for (const { wave, track, start } of tracks) {
    for (let sample = 0; sample < wave.length / 2; sample++)
      sound.writeInt16LE(wave.readInt16LE(sample * 2), ((start + sample) * 2 + track) * 2)
  }
  // With 3200 bytes a chunk holds 800 samples per track, which is 50 ms.
  return Array.from({ length: Math.ceil(sound.length / 3200) }, (_, index) => sound.subarray(index * 3200, (index + 1) * 3200))
}

describe('speech', { timeout: 20_000 }, () => {
  // The recogniser is set up for people, and may miss a word that the synthetic voice all but swallows.
  const goodQuestion = expect.stringMatching(/^I think that is (a )?very good question\.$/) as string

  it('is written down, each side on its track and where it was said', async () => {
    const client = new Client()
    await client.start({ timeline_offset_ms: 60_000 })
    await client.send(
      ...speak(
        { text: 'I will send you the contract on Monday morning', track: 0, atSecond: 1 },
        { text: 'I think that is a very good question', track: 1, atSecond: 2 },
        { text: 'We would like to see the price for twenty people', track: 0, atSecond: 6 }
      ),
      FINALIZE
    )
    const { last_segment_sequence: last } = await client.receive('finalized')
    // The window counts the utterances of one track, so the other side's first sentence is 0
    // again, though it comes second.
    const read = client.finals.map(({ text, track, window_sequence: window }) => ({ text, track, window }))
    expect(read).toEqual([
      { text: 'I will send you the contract on Monday morning.', track: 0, window: 0 },
      { text: goodQuestion, track: 1, window: 0 },
      { text: 'We would like to see the price for twenty people.', track: 0, window: 1 }
    ])
    const [first, , third] = client.finals
    // The first sentence starts one second in, at 61,000 ms on the recording's timeline, and the
    // third at 66,000. The bounds leave 100 ms for a word that is heard a little early.
    expect(first?.start_ms).toBeGreaterThan(60_900)
    expect(first?.end_ms).toBeLessThan(64_500)
    expect(third?.start_ms).toBeGreaterThan(65_900)
    // Sequences start at 0 and count drafts as well as finals, so none may be skipped or lost.
    expect(client.frames.filter(({ type }) => type === 'segment')).toHaveLength(last + 1)
  })

  it('that is unclear is taken for no swear word', async () => {
    const client = new Client()
    await client.start()
    await client.send(...speak({ text: 'Here is the sheet.', track: 0, atSecond: 1, voice: 'kal16' }), FINALIZE)
    await client.receive('finalized')
    // The recogniser may mishear the first word and the end of the last, but "sh" must not go on
    // with "it".
    expect(client.finals.map(({ text }) => text)).toEqual([expect.stringMatching(/^There is the sh(?!it)/)])
  })

  it('that the connection cut off comes with the recording’s next stream, once', async () => {
    const first = new Client()
    await first.start()
    const sentence = speak({ text: 'I think that is a very good question', track: 1, atSecond: 0 })
    // Without the silence at its end the sentence could go on.
    await first.send(...sentence.slice(0, -20))
    // Frames arrive in the order they were sent, so the pong shows that the gateway has received
    // the sound before the connection is dropped.
    first.socket.ping()
    await once(first.socket, 'pong')
    backend.gateway.misbehave({ now: { kind: 'drop' } })
    await first.closed
    expect(first.finals).toEqual([])

    const second = new Client({ streamId: 'str-2' })
    // Both streams carry the recording id of START, which is how the segment finds its way to the
    // second one.
    await second.start({ stream_id: 'str-2', timeline_offset_ms: 5000 })
    const segment = await second.receive('segment')
    // The segment still bears the id of the stream on which it was spoken.
    expect(segment).toMatchObject({ text: goodQuestion, is_final: true, stream_id: 'str-1', track: 1 })
    await second.send({ ...FINALIZE, stream_id: 'str-2' })
    await second.receive('finalized')
    // No second copy has come by the time the stream is finalized.
    expect(second.finals).toHaveLength(1)
  })
})

describe('a client that breaks the protocol', () => {
  it.each([
    ['no JSON', 'invalid_command', ['{']],
    ['an unknown command', 'invalid_command', [{ type: 'pause' }]],
    ['another version', 'unsupported_protocol', [{ ...START, protocol_version: 2 }]],
    ['a start without its recording', 'invalid_start', [{ ...START, recording_id: undefined }]],
    ['the start of another stream', 'invalid_start', [{ ...START, stream_id: 'str-2' }]],
    ['audio before ready', 'audio_before_ready', [START, Buffer.alloc(4)]],
    ['finalize before ready', 'invalid_command', [START, FINALIZE]]
  ])('is refused for %s', async (_, code, messages) => {
    const client = new Client()
    await client.send(...messages)
    expect(await client.receive('error')).toMatchObject({ code, retryable: false })
    expect(await client.closed).toBe(1008)
    // Even where a valid start was sent first, the error is the only frame and no ready comes
    // before it.
    expect(client.frames).toHaveLength(1)
  })

  // Here the start has succeeded, so each case breaks one rule of a running stream. The four bytes
  // beyond the megabyte keep the samples whole, which leaves the size as the only thing wrong.
  it.each([
    ['a second start', 'invalid_command', [START]],
    ['half a sample', 'provider_input_rejected', [Buffer.alloc(3)]],
    ['a huge piece of audio', 'audio_frame_too_large', [Buffer.alloc(1024 * 1024 + 4)]],
    ['audio after finalize', 'invalid_command', [FINALIZE, Buffer.alloc(4)]],
    ['the end of another stream', 'invalid_command', [{ ...FINALIZE, stream_id: 'str-2' }]],
    ['a second finalize', 'invalid_command', [FINALIZE, FINALIZE]]
  ])('is refused for %s on a stream that is ready', async (_, code, messages) => {
    const client = new Client()
    await client.start()
    await client.send(...messages)
    expect(await client.receive('error')).toMatchObject({ code, retryable: false })
    expect(await client.closed).toBe(1008)
  })

  it('is sent away when its session is unknown, used or expired', async () => {
    const { secret: session } = backend.transcriptionSessions.issue({ userId: 'mara' })
    await new Client({ session }).start()
    expect(await new Client({ session }).closed).toBe(4403)
    expect(await new Client({ session: 'made up' }).closed).toBe(4403)
    const { secret, expiresAt } = backend.transcriptionSessions.issue({ userId: 'mara' })
    // The backend runs in this process and sees the same clock. A session is already expired at
    // the very moment of expiresAt.
    vi.spyOn(Date, 'now').mockReturnValue(expiresAt)
    const late = new Client({ session: secret }).closed
    expect(await late.finally(() => vi.restoreAllMocks())).toBe(4401)
  })
})

describe('trouble on request', () => {
  const ask = async (misbehaviour: object) => {
    const response = await fetch(`${backend.origin}/development/transcription-gateway`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(misbehaviour)
    })
    return response.status
  }

  it('befalls the next streams, one each', async () => {
    const code = 'provider_throttled'
    // The order counts: each of the following clients takes the next trouble from the list as it
    // connects.
    expect(await ask({ next: [{ kind: 'drop' }, { kind: 'close', code: 4401 }, { kind: 'error', code }, { kind: 'stall' }] })).toBe(200)
    // 1006 is what a client reports when the connection ended without a close frame.
    expect(await new Client().closed).toBe(1006)
    expect(await new Client().closed).toBe(4401)
    const failing = new Client()
    await failing.send(START)
    await failing.closed
    // The array has to match in length too, so the error follows ready with nothing between or
    // after.
    expect(failing.frames).toMatchObject([{ type: 'ready' }, { type: 'error', code, retryable: true }])
    const stalled = new Client()
    await stalled.send(START)
    // The list is used up, so this client gets its ready. By then the stalled one, which sent its
    // start earlier, would have had an answer too.
    await new Client().start()
    expect(stalled.frames).toEqual([])
  })

  it('befalls the open streams at once', async () => {
    const client = new Client()
    await client.start()
    expect(await ask({ now: { kind: 'late', ms: 300 } })).toBe(200)
    const asked = performance.now()
    await client.send(FINALIZE)
    await client.receive('finalized')
    // Ten milliseconds less than the delay, as timers and clocks don't agree exactly.
    expect(performance.now() - asked).toBeGreaterThan(290)
    // The close isn't held back by the delay that is still in force, since undergo closes the
    // socket directly.
    expect(await ask({ now: { kind: 'close', code: 4403 } })).toBe(200)
    expect(await client.closed).toBe(4403)
    expect(await ask({ now: { kind: 'explode' } })).toBe(422)
  })
})

it('says which programs it misses', async () => {
  const complain = vi.spyOn(console, 'error').mockReturnValue()
  const programs = mkdtempSync(join(tmpdir(), 'programs-'))
  // With only these two on the path the shell itself starts, but neither grep nor the recogniser
  // is found. Its output then ends without a line, which makes the recogniser throw.
  for (const name of ['sh', 'cat']) symlinkSync(`/bin/${name}`, join(programs, name))
  vi.stubEnv('PATH', programs)
  // A backend of its own is needed, because the shared one may have a recogniser running that was
  // started with the full path.
  const deaf = await startBackend()
  const client = new Client({ of: deaf })
  await client.send(START)
  expect(await client.receive('error')).toMatchObject({ code: 'provider_configuration_rejected' })
  expect(complain).toHaveBeenCalledWith(expect.stringContaining('Are pocketsphinx and pocketsphinx-en-us installed?'))
  await deaf.close()
  vi.unstubAllEnvs()
})
