/*
 * Runs the audio store against real temporary folders and checks the files it leaves as well as
 * the metadata it returns. Packets of a few bytes keep each expected byte countable by hand.
 * Troubles come from small limits or from helpers that disturb the disk, and each test builds its
 * own store through setUp.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { MeetingMediaAudioPacket } from '../../capture/meeting-media-audio.ts'
import { temporaryFolder } from '../test-support/temporary-folder.ts'
import { failNext, leaveFree } from '../test-support/troubled-disk.ts'
import { createMeetingAudioStore } from './audio-store.ts'
import { readWavBounds } from './wav.ts'

// With the spy option vitest keeps the real functions working, so files are truly written, while
// single calls can still be made to fail.
vi.mock('node:fs/promises', { spy: true })

function setUp(options: object = {}) {
  const [root, onFailure] = [temporaryFolder(), vi.fn()]
  const store = createMeetingAudioStore({ root, relativeDirectory: 'raw', sessionStartMonotonicNs: '0', onFailure, ...options })
  return { root, store, onFailure, read: (name: string) => readFileSync(join(root, 'raw', name)) }
}

/**
 * Four bytes in two channels are one frame, which lasts 62500 ns at 16,000 a second. Arriving at
 * 1000000, it is estimated to have begun at 937500.
 */
const packet = (bytes: number[], more: object = {}) =>
  ({
    pcm16: Buffer.from(bytes),
    channels: 2,
    sampleRate: 16_000,
    arrivalMonotonicNs: '1000000',
    epoch: 1,
    ...more
  }) as MeetingMediaAudioPacket

it('keeps both sides in files of one length, and a line for each packet', async () => {
  const { root, store, read } = setUp()
  // One stereo frame, an empty packet, one mono frame and one stereo frame of epoch 2. That makes
  // three frames, two of them with the computer's sound, and the empty packet adds no segment.
  for (const next of [packet([1, 2, 3, 4]), packet([]), packet([5, 6], { channels: 1 }), packet([7, 8, 9, 10], { epoch: 2 })])
    await store.append(next)
  expect(await store.finalize()).toMatchObject({
    received: true,
    frames: 3,
    systemFrames: 2,
    micFile: 'raw/mic.wav',
    epochs: [1, 2],
    firstEstimatedStartMonotonicNs: '937500',
    segments: [
      { sample_start: 0, frame_count: 1, systemAvailable: true, epoch: 1 },
      { sample_start: 1, frame_count: 1, systemAvailable: false, epoch: 1 },
      { sample_start: 2, frame_count: 1, systemAvailable: true, epoch: 2 }
    ],
    partial: false
  })
  // The sound follows the 44 bytes of header. The mono packet leaves two zero bytes in the system
  // file, which keeps both files in step.
  expect([[...read('mic.wav').subarray(44)], [...read('system.wav').subarray(44)]]).toEqual([
    [1, 2, 5, 6, 7, 8],
    [3, 4, 0, 0, 9, 10]
  ])
  expect(await readWavBounds(join(root, 'raw/system.wav'))).toEqual({ frames: 3 })
  // The third line has sequence 2 but sample_start 1, because the empty packet before it took a
  // number and no frames.
  expect(String(read('audio-timestamps.jsonl')).split('\n')[2]).toBe(
    '{"sequence":2,"epoch":1,"sample_start":1,"frame_count":1,"channels":1,"sample_rate":16000,"arrival_monotonic_ns":"1000000","estimated_start_monotonic_ns":"937500","clock":"main_monotonic_ns","uncertainty":"unknown"}'
  )
  await expect(store.append(packet([]))).rejects.toThrow('audio store is finalized')
})

it('knows when the sound began, though the first packets came late', async () => {
  const { store } = setUp()
  const second = Buffer.alloc(2 * 16_000)
  // Each packet holds one second. Arrival less all sound up to then gives 400, 100, 5 and 30 ms;
  // the smallest, 5 ms, is the expected start, while the first packet alone would say 400.
  for (const arrivalMs of [1400, 2100, 3005, 4030])
    await store.append(packet([], { pcm16: second, channels: 1, arrivalMonotonicNs: `${arrivalMs}000000` }))
  expect(await store.finalize()).toMatchObject({ soundStartMonotonicNs: '5000000', firstEstimatedStartMonotonicNs: '400000000' })
})

it('makes no file without a packet', async () => {
  const { root, store } = setUp()
  // The root stays empty: not even the raw folder is made.
  expect([await store.finalize(), readdirSync(root)]).toMatchObject([{ frames: 0, received: false, partial: false }, []])
})

// In the maxBytes case, two headers take 88 bytes and each packet 4 of sound plus a line of 216.
// The first reaches 308, the second would reach 528 and is over 400.
it.each<[string, object, number[], (() => unknown)?]>([
  ['invalidUnmatchedPCM: PCM length is not aligned to channels', {}, [1, 2, 3]],
  ['audio store exceeds maxBytes', { maxBytes: 400 }, [1, 2, 3, 4]],
  ['audio pending queue exceeds maxPendingBytes', { maxPendingBytes: 4 }, [1, 2, 3, 4, 5, 6, 7, 8]],
  ['insufficient free space: 1073741824 bytes required', {}, [1, 2, 3, 4], () => leaveFree(1)],
  ['ENOSPC', {}, [1, 2, 3, 4], () => failNext('write', 'ENOSPC')]
])('fails for good with "%s", and completes what it has', async (message, options, bytes, trouble) => {
  const { root, store, onFailure } = setUp(options)
  await store.append(packet([1, 2, 3, 4]))
  // Trouble starts after the first packet has landed, so one frame is there to be kept in each
  // case.
  await trouble?.()
  await expect(store.append(packet(bytes))).rejects.toThrow(message)
  // Even an empty packet gets the first error again, since the store does not recover.
  await expect(store.append(packet([]))).rejects.toThrow(message)
  expect(await store.finalize()).toMatchObject({ frames: 1, partial: true, segments: [{ frame_count: 1 }] })
  expect(await readWavBounds(join(root, 'raw/mic.wav'))).toEqual({ frames: 1 })
  // Two appends were refused and finalize ran, yet the callback heard of it once.
  expect(onFailure).toHaveBeenCalledOnce()
})
