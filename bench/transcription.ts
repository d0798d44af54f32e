/*
 * Runs as two processes from one script: the parent sends audio and measures itself, and its
 * forked child plays the gateway. Each chunk carries the time of its making, from which the child
 * works out the delay, and after every second of audio the child answers, which lets the parent
 * send the next. The parent first sends over a plain socket, then through the provider, with the
 * same pacing for both. Beside the sockets, the two talk over the fork's channel: the child
 * reports its address, and the parent asks it to forget or report delays.
 */
import { fork } from 'node:child_process'
import { EventEmitter, once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocket, WebSocketServer } from 'ws'
import type { CaptureEventMap } from '#main/capture/capture-events.ts'
import { buildSettings } from '#main/core/build-settings.ts'
import { storeSession } from '#main/core/session/stored-session.ts'
import type { CaptureEngine } from '#main/transcription/hearing.ts'
import { speakerIdentification } from '#main/speakers/speaker-identification.ts'
import { GatewayRecordingProvider } from '#main/transcription/gateway-recording-provider.ts'
import { app } from '#native/shell/app.ts'
import { sourceAudioBytesPerMs } from '#packages/transcription-protocol/index.ts'
import type { AudioCaptureDiagnostics } from '#shared/recording/recording-diagnostics.ts'

// Four hours of recorded audio through provider and gateway stream, beside the same bytes over a plain WebSocket. The gateway
// is a process of its own, so that only the sending side is measured.

const RECORDED_SECONDS = 4 * 60 * 60
const CHUNK_MS = 50
const CHUNKS_A_SECOND = 1000 / CHUNK_MS

async function compare(): Promise<void> {
  // The extra argument makes this same script take the gateway's branch at its end.
  const gateway = fork(process.argv[1] ?? '', ['gateway'])
  const [host] = (await once(gateway, 'message')) as [string]
  const userData = mkdtempSync(join(tmpdir(), 'bench-transcription-'))
  app.setPath('userData', userData)
  storeSession({ token: 'token', userId: 'user', orgId: 'organisation', userEmail: '' })
  // One server answers both the web requests and the sockets.
  buildSettings.webappUrl = `http://${host}`
  buildSettings.realtimeHost = host

  // A short run of each first, for the compiler.
  await sendPlainly(host, 300)
  await sendThroughProvider(300)
  const plain = await measure(() => sendPlainly(host, RECORDED_SECONDS))
  // All plain chunks have been answered by now, so this clears their delays and leaves the
  // percentile to the provider's run.
  gateway.send('forget')
  const provided = await measure(() => sendThroughProvider(RECORDED_SECONDS))
  gateway.send('report')
  const [latency] = (await once(gateway, 'message')) as [number]
  gateway.disconnect()
  rmSync(userData, { recursive: true })

  console.log('Transcription stream, four hours of two-channel audio')
  console.log(
    `  processor time: ${provided.cpuSeconds.toFixed(1)} s, plain socket ${plain.cpuSeconds.toFixed(1)} s, ` +
      `ratio ${(provided.cpuSeconds / plain.cpuSeconds).toFixed(2)} (aim: at most 2)`
  )
  console.log(`  from a chunk's arrival to its frame at the gateway, 99th percentile: ${latency.toFixed(2)} ms (aim: 5 ms)`)
  console.log(`  peak memory: ${provided.peakMb.toFixed(0)} MB, in the first hour ${provided.firstPeakMb.toFixed(0)} MB (aim: flat)`)
}

/** Sends second after second, each as soon as the gateway has answered the one before. */
async function sendSeconds(seconds: number, send: (chunk: Buffer) => void, answered: () => Promise<unknown>): Promise<void> {
  for (let second = 0; second < seconds; second++) {
    // Listens before sending. An answer that came with nobody listening would be lost, and the
    // wait would never end.
    const answer = answered()
    for (let index = 0; index < CHUNKS_A_SECOND; index++) {
      // A new buffer each time, as earlier ones may still be on their way. Apart from the time at
      // its head it is all zeros, which is silence.
      const chunk = Buffer.alloc(CHUNK_MS * sourceAudioBytesPerMs(2))
      // The gateway reads these first eight bytes in the same byte order.
      chunk.writeBigInt64LE(process.hrtime.bigint())
      send(chunk)
    }
    // So no more than one second, 20 chunks, is ever under way, and memory can't grow merely
    // because the sender outruns the gateway.
    await answer
    if (second % 60 === 0) notePeak(second / seconds)
  }
}

async function sendPlainly(host: string, seconds: number): Promise<void> {
  // Compression would cost processor time and spoil the comparison of the same bytes.
  const socket = new WebSocket(`ws://${host}`, { perMessageDeflate: false })
  await once(socket, 'open')
  await sendSeconds(
    seconds,
    (chunk) => socket.send(chunk),
    () => once(socket, 'message')
  )
  socket.terminate()
}

async function sendThroughProvider(seconds: number): Promise<void> {
  const engine = new SilentEngine()
  const provider = new GatewayRecordingProvider({
    engine,
    speakerNaming: speakerIdentification,
    // Two sources, to go with the two channels in each chunk.
    selectCapture: () => Promise.resolve({ mode: 'mic-and-speaker', topology: 'standard' })
  })
  const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }
  const log = provider.sounds.begin({})
  // The recording must have started before the first chunk, since an emitter keeps nothing for
  // those who listen later.
  const recording = await provider.startRecording({ log, hearing: provider.hear(wishes, log) })
  await sendSeconds(
    seconds,
    (chunk) => engine.emit('capture:audio', chunk),
    () => once(provider, 'provider:realtime-transcript')
  )
  await provider.stopRecording(recording)
}

/** An engine that hears only what the benchmark gives it. */
class SilentEngine extends EventEmitter<CaptureEventMap> implements CaptureEngine {
  isActive = () => false
  configureEchoCancellation(): void {}
  start(): void {}
  stopCapture(): void {}
  stop(): void {}
  watchForModeChanges(): void {}
  speakerBacklogMs = () => 0
  captureDiagnostics = () => ({}) as AudioCaptureDiagnostics
}

/**
 * Shared by the sending loop, which notes peaks, and `measure`, which sets them back before each
 * run.
 */
let peaks = { first: 0, all: 0 }

/** Notes the memory in use; `progress` goes from 0 to 1. */
function notePeak(progress: number): void {
  const megabytes = process.memoryUsage.rss() / 2 ** 20
  peaks.all = Math.max(peaks.all, megabytes)
  // Follows the overall peak for the first quarter, then stays. Of 14,400 seconds, second 3540
  // still counts (0.246) and second 3600 (0.25) no longer does: the first hour.
  if (progress < 0.25) peaks.first = peaks.all
}

async function measure(run: () => Promise<void>) {
  peaks = { first: 0, all: 0 }
  // Counts this process alone, so the gateway's work stays out. The figures are in microseconds.
  const before = process.cpuUsage()
  await run()
  const { user, system } = process.cpuUsage(before)
  return { cpuSeconds: (user + system) / 1e6, peakMb: peaks.all, firstPeakMb: peaks.first }
}

/** Takes all audio, and answers each second of it with a segment. */
async function serveGateway(): Promise<void> {
  let latencies: number[] = []
  // Whatever is asked over HTTP gets this one answer.
  const server = createServer((_, response) => response.end('{"success":true,"session":"sealed","expiresAt":0}'))
  new WebSocketServer({ server }).on('connection', (socket) => {
    // Counted for each connection, so that every stream's segments begin at 1.
    let chunks = 0
    const send = (frame: object) => socket.send(JSON.stringify({ stream_id: 'stream', ...frame }))
    socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) {
        // Works across the two processes because both read the machine's monotonic clock.
        // Nanoseconds become milliseconds: 1,500,000 give 1.5.
        latencies.push(Number(process.hrtime.bigint() - data.readBigInt64LE()) / 1e6)
        // Chunk 20 brings segment 1, chunk 40 segment 2.
        if (++chunks % CHUNKS_A_SECOND === 0) send(segmentOf(chunks / CHUNKS_A_SECOND))
      } else if (data.toString().includes('"finalize"')) {
        send({ type: 'finalized', last_segment_sequence: 0 })
      } else {
        // Any other text is taken for the opening of a stream.
        send({ type: 'ready', protocol_version: 1, provider_epoch: 0, track_count: 2 })
      }
    })
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  process.on('message', (command) => {
    // Of 288,000 sorted delays this takes the one at index 285,120. Any command, this one too,
    // then empties the list.
    if (command === 'report') process.send?.(latencies.sort((a, b) => a - b)[Math.floor(latencies.length * 0.99)])
    latencies = []
  })
  // The open server would otherwise keep this process alive after the parent has gone.
  process.on('disconnect', () => process.exit())
  process.send?.(`127.0.0.1:${(server.address() as AddressInfo).port}`)
}

function segmentOf(second: number): object {
  // Second 1 covers 0 to 1000 ms, second 2 covers 1000 to 2000, without gaps.
  return {
    type: 'segment',
    provider_epoch: 0,
    sequence: second,
    window_sequence: second,
    text: 'And that is what they told us.',
    is_final: true,
    start_ms: (second - 1) * 1000,
    end_ms: second * 1000,
    track: 0,
    language_code: null,
    speaker: null
  }
}

if (process.argv[2] === 'gateway') await serveGateway()
else await compare()
