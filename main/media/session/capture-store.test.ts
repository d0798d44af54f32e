/*
 * Runs the capture store against temporary folders and judges it by what lies on the disk
 * afterwards: video files, timestamps and the manifest as read back. Calls are often made without
 * waiting for one another, because order and queue limits come into play while writes still wait.
 * Two cases disturb the disk on purpose, one with little free space and one with a write that
 * fails.
 */
import { existsSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { temporaryFolder } from '../test-support/temporary-folder.ts'
import { failNext, leaveFree } from '../test-support/troubled-disk.ts'
import { createCaptureStore, MAX_CHUNK_BYTES } from './capture-store.ts'
import { readSession } from './session-folder.ts'

// The real functions go on working, wrapped so that a single case can replace one of their
// answers.
vi.mock('node:fs/promises', { spy: true })

/**
 * The slash and the colon in the id may not reach the folder's name, while the manifest keeps the
 * id as it was given.
 */
const storeWith = (options: object = {}) => createCaptureStore({ directory: temporaryFolder(), sessionId: '../a:b', ...options })
const FRAME = { timestampUs: 5, arrivalMs: 1.5, sequence: 0 }

it('writes chunks, lines and segments in the order of the calls, and takes nothing after its end', async () => {
  const store = storeWith({ format: 'mp4' })
  store.updateMetadata({ videoStartedMonotonicNs: '10' })
  // None of the five waits for the one before. The first file gets `ab` and `c`, 3 bytes, and `de`
  // lands in the second because its turn comes after that of the new segment.
  const [, , , segment] = await Promise.all([
    store.appendChunk(Buffer.from('ab')),
    store.appendVideoTimestamp(FRAME),
    store.appendChunk(Buffer.from('c')),
    store.startSegment(),
    store.appendChunk(Buffer.from('de'))
  ])
  store.markSegmentVideoStarted('20')
  // A segment keeps the first time it is given, so 30 changes nothing.
  store.markSegmentVideoStarted('30')
  const finalized = store.finalize({ reason: 'user' })
  // Refused at once, though the end itself is still queued.
  await expect(store.appendChunk(Buffer.from('f'))).rejects.toThrow('capture store is closed')
  expect(() => store.updateMetadata({})).toThrow('capture store is closed')

  expect(await finalized).toMatchObject({ bytes: 5, partial: false, mp4Path: store.capturePath })
  expect([basename(store.root), segment]).toEqual(['meeting-media-.._a_b', { index: 2, file: 'raw/capture-2.mp4' }])
  expect([store.capturePath, join(store.root, segment.file)].map((path) => readFileSync(path, 'utf8'))).toEqual(['abc', 'de'])
  expect(readFileSync(store.timestampsPath, 'utf8')).toMatch(
    /^\{"at_ms":\d+,"sequence":0,"video_pts_us":5,"arrival_ms":1.5,"clock":.*\}\n$/
  )
  expect(await readSession(store.root)).toMatchObject({
    sessionId: '../a:b',
    videoBytes: 5,
    reason: 'user',
    videoTiming: { available: true },
    videoSegments: [
      { file: 'raw/capture.mp4', videoStartedMonotonicNs: '10', bytes: 3 },
      { file: 'raw/capture-2.mp4', videoStartedMonotonicNs: '20', bytes: 2 }
    ]
  })
})

// Behind 600 bytes, 401 would make 1001 and are refused, while 400 make exactly 1000 and fit. In
// the first row the chunk is one byte too large by itself.
it.each([
  [{}, MAX_CHUNK_BYTES + 1, 'capture storage limit reached'],
  [{ maxBytes: 1000 }, 401, 'capture storage limit reached'],
  [{ maxPendingBytes: 1000 }, 401, 'capture write queue limit reached']
])('with %o refuses %i bytes behind 600 that wait, marks the session and goes on', async (limits, bytes, message) => {
  const store = storeWith(limits)
  const waiting = store.appendChunk(Buffer.alloc(600))
  await expect(store.appendChunk(Buffer.alloc(bytes))).rejects.toThrow(message)
  await Promise.all([waiting, store.appendChunk(Buffer.alloc(400))])
  expect(await store.finalize()).toMatchObject({ bytes: 1000, partial: true })
  expect(await readSession(store.root)).toMatchObject({ rejectedMedia: message })
})

it('lets only so many lines wait, and no line that makes no sense', async () => {
  const store = storeWith({ maxPendingEvents: 1 })
  await expect(store.appendVideoTimestamp({ ...FRAME, timestampUs: 0.5 })).rejects.toThrow('non-negative integer in microseconds')
  await expect(store.appendVideoTimestamp({ ...FRAME, arrivalMs: NaN })).rejects.toThrow('invalid video timing entry')
  const waiting = store.appendEvent({ type: 'started' })
  await expect(store.appendVideoTimestamp(FRAME)).rejects.toThrow('capture event queue limit reached')
  // The line stops counting before its promise settles, so the next one finds room.
  await waiting
  await store.appendVideoTimestamp(FRAME)
  await store.finalize()
})

it('begins no video on a disk that is nearly full', async () => {
  leaveFree(5)
  const store = storeWith()
  await expect(store.appendEvent({ type: 'started' })).rejects.toThrow('free-space guard: 5 bytes available')
  // Free space is looked at before any file is opened.
  expect(existsSync(store.capturePath)).toBe(false)
})

it('writes nothing behind a write that failed, and leaves a manifest that says so', async () => {
  const store = storeWith()
  await store.appendChunk(Buffer.from('kept'))
  await failNext('appendFile', 'EIO')
  // Both are accepted here; the second is turned away when its turn comes, with the failure of the
  // first.
  const outcomes = await Promise.allSettled([store.appendChunk(Buffer.from('lost')), store.appendChunk(Buffer.from('later'))])
  expect(outcomes.map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  await expect(store.finalize({ reason: 'write-error' })).rejects.toThrow('EIO')
  expect(readFileSync(store.capturePath, 'utf8')).toBe('kept')
  expect(await readSession(store.root)).toMatchObject({
    endedAt: expect.any(String),
    videoBytes: 4,
    partial: true,
    failure: { message: expect.stringContaining('EIO') }
  })
})
