/*
 * Runs the bridge server on real Unix sockets in a fresh temporary folder for each test. Clients
 * connect as the host programs would; the messages the server accepts gather in one list and the
 * lines a client is told in another. The tests cover broken input, the client limit, clients that
 * do not read, file modes and the order of starting and stopping.
 */
import { once } from 'node:events'
import { chmodSync, linkSync, mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { logged } from '../test-support/named-recording.ts'
import { BrowserBridgeServer } from './browser-bridge-server.ts'

vi.mock('../../core/log/main-log.ts')

let folder: string
let socketPath: string
let server: BrowserBridgeServer
let heard: unknown[]

const line = (observedAtMs: number, more = {}) => JSON.stringify({ v: 1, type: 'meeting-ended', observedAtMs, ...more })
/**
 * The default heartbeat of one hour keeps heartbeats out of the exact lists of lines that the
 * tests compare.
 */
const serverAt = (path: string, heartbeatIntervalMs = 3_600_000) =>
  new BrowserBridgeServer({ socketPath: path, heartbeatIntervalMs, onMessage: (message) => heard.push(message.observedAtMs) })

async function call() {
  const [socket, told] = [connect(socketPath), [] as string[]]
  createInterface({ input: socket }).on('line', (text) => told.push(text))
  // A client that is turned away gets no line at all, so a closed socket must end the wait too.
  await eventually(() => expect(told.length > 0 || socket.closed).toBe(true))
  return { socket, told }
}

beforeEach(async () => {
  vi.clearAllMocks()
  heard = []
  folder = mkdtempSync(join(tmpdir(), 'bridge-'))
  // The folder starts out open to others, so that the later check for 0o700 shows the server's own
  // doing.
  chmodSync(folder, 0o755)
  server = serverAt((socketPath = join(folder, 'kb.sock')))
  await server.start()
})
afterEach(() => server.stop())

it('takes the good lines among broken, long and endless ones', async () => {
  const { socket } = await call()
  const selves = { type: 'meet-participants-changed', soleRemote: null, selfParticipantIds: Array(51).fill('a') }
  const noLayout = { type: 'active-speaker-changed', participantId: null, participantName: null, selfSpeaking: false }
  const bad = ['{', 'null', line(0, { v: 2 }), line(0, { type: 'other' }), line(-1), line(0, selves), line(0, noLayout)]
  // The padded lines sit on either side of the limit: 65,536 bytes is accepted and 65,537 is not.
  // The blank line is skipped without counting as rejected.
  socket.write([line(1), ' ', ...bad, line(2).padEnd(65_536), line(0).padEnd(65_537), ''].join('\n'))
  socket.write(`${' '.repeat(20_000_000)}${line(0)}\n`)
  // Single-byte writes split the two bytes of é, which must be joined again before the line is
  // parsed.
  for (const byte of Buffer.from(`${line(3, { note: 'é' })}\n`)) await new Promise((resolve) => socket.write(Buffer.of(byte), resolve))
  socket.end()
  // The seven bad lines are counted for certain. The line one byte too long is the eighth if the
  // parser gets it, but goes uncounted if the splitter has already dropped it.
  await eventually(() => expect(logged('rejected')).toEqual([expect.stringMatching(/after [78] rejected/)]))
  expect(heard).toEqual([1, 2, 3])
})

it('tells eight clients of the recording, and turns a ninth away', async () => {
  const { told } = await call()
  // The second call changes nothing, so the first client must hear of the start just once.
  for (const _ of [1, 2]) server.setRecordingState({ recording: true, meetIdentification: true, recordingId: 'r1' })
  const others = []
  for (let count = 0; count < 8; count++) others.push((await call()).told.slice())
  expect(others).toEqual([...Array.from({ length: 7 }, () => ['{"v":1,"type":"status","recording":true,"meetIdentification":true}']), []])
  server.setRecordingState({ recording: false, meetIdentification: false })
  await eventually(() => expect(told).toHaveLength(3))
  expect(told.slice(1)).toEqual([
    '{"v":1,"type":"recording-started","recordingId":"r1","meetIdentification":true}',
    '{"v":1,"type":"recording-stopped"}'
  ])
})

it('drops a client that never reads', async () => {
  const socket = connect(socketPath).pause()
  await once(socket, 'connect')
  await eventually(() => expect(server.connectedClients()).toBe(1))
  // The unread lines first fill the system's socket buffers. Only then do they pile up in the
  // server, where the limit applies.
  for (let turn = 0; turn < 20_000; turn++) server.setRecordingState({ recording: turn % 2 === 0, meetIdentification: true })
  await eventually(() => expect(server.connectedClients()).toBe(0))
  socket.destroy()
})

it('is closed to other users, and takes the place of a stale socket but of no other file', async () => {
  expect([folder, socketPath].map((path) => statSync(path).mode & 0o777)).toEqual([0o700, 0o600])
  const [stale, file] = [join(folder, 'stale'), join(folder, 'file')]
  // A hard link keeps the socket file under a second name after stopping removes the first, which
  // leaves a socket nobody listens on.
  linkSync(socketPath, stale)
  await server.stop()
  writeFileSync(file, 'kept')
  // Each path fails at a different step: an ordinary file in the way, a path over the length
  // limit, and a folder that doesn't exist.
  expect(await Promise.all([file, join(folder, 'x'.repeat(100)), '/nowhere/kb.sock'].map((path) => serverAt(path).start()))).toEqual([
    false,
    false,
    false
  ])
  expect(readFileSync(file, 'utf8')).toBe('kept')

  server = serverAt((socketPath = stale), 10)
  // The calls overlap but run in turn, so the third starts a new server and the fourth finds it
  // running.
  expect(await Promise.all([server.start(), server.stop(), server.start(), server.start()])).toEqual([true, undefined, true, true])
  const { told } = await call()
  await eventually(() => expect(told[1]).toContain('"heartbeat"'))
})
