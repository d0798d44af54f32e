import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { setSystemAudioEnabled } from '../../core/permissions/permission-flags.ts'
import { setCaptureGain } from '../capture-gain.ts'
import { subscribeMeetingMediaAudio } from '../meeting-media-audio.ts'
import { median } from '../medians.ts'
import { bytesOf, SAMPLE_RATE, samplesOf } from '../../core/sound/pcm16.ts'
import { replaceRecorders } from '../test-support/replace-recorders.ts'
import { AudioCaptureEngine } from './audio-capture-engine.ts'

// Here both sides hear the same, which would be taken out of the microphone's sound.
vi.mock(import('#native/audio/echo/echo-free-microphone.ts'), () => {
  class Microphone {
    readonly hear: (chunk: Buffer) => void
    constructor(onAudio: (pcm: Buffer, delayMs: number) => void) {
      this.hear = (chunk) => onAudio(chunk, 0)
    }
    hearComputer(chunk: Buffer, onComputer: (pcm: Buffer) => void): void {
      onComputer(chunk)
    }
    end(): void {}
  }
  return { EchoFreeMicrophone: Microphone as never }
})

// Real sound takes its time, and a busy machine takes more.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 })

/** Samples of half a second. */
const CHUNK = SAMPLE_RATE / 2
/** Bytes of two seconds with both channels. There is always speech in them. */
const PIECE = 2 * SAMPLE_RATE * 4

let engine: AudioCaptureEngine
let chunks: Buffer[]

beforeEach(() => {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'in-step-')))
  setSystemAudioEnabled(true)
  engine = new AudioCaptureEngine(() => 'legacy-granted')
  chunks = []
  engine.on('capture:audio', (chunk) => chunks.push(chunk))
})
afterEach(() => engine.stop())

/** What has come since the last call. */
const heard = () => Buffer.concat(chunks.splice(0))

/** By how many milliseconds the second channel is away from the first: the shift, up to 400 ms, at which they are most alike. */
function distanceOfChannels(pcm: Buffer): number {
  // One sample in 16 is enough.
  const [first, second] = [0, 1].map((channel) => samplesOf(pcm).filter((_, i) => i % 32 === channel))
  let best = { shift: Infinity, likeness: 0 }
  for (let shift = -400; shift <= 400; shift++) {
    let likeness = 0
    for (let i = 0; i < first!.length; i++) likeness += first![i]! * (second![i + shift] ?? 0)
    if (likeness > best.likeness) best = { shift, likeness }
  }
  return Math.abs(best.shift)
}

/** Sound whose every sample tells when it was made by a clock of this speed, in steps of 20 ms from 1. */
function timeSignal(from: number, count: number, speed: number): Buffer {
  return bytesOf(Int16Array.from({ length: count }, (_, i) => 1 + (from + i) / speed / (0.02 * SAMPLE_RATE)))
}

it('keeps what is heard in the room and on the computer in step', async () => {
  const sound = await VirtualSound.start()
  onTestFinished(sound.stop)
  Object.assign(process.env, sound.environment)
  // So both channels hear the same.
  execFileSync('pactl', ['load-module', 'module-remap-source', 'source_name=both', 'master=speakers.monitor'])
  execFileSync('pactl', ['set-default-source', 'both'])
  engine.start('mic-and-speaker')
  await eventually(() => expect(chunks.length).toBeGreaterThan(2))
  const sentence = await sound.speech('This microphone hears what comes out of the speakers at the moment when it does.')
  heard()
  const end = performance.now() + 20_000
  while (performance.now() < end) await sound.play(sentence, 'speakers')
  const pcm = heard()
  const distances: number[] = []
  for (let piece = 0; piece + PIECE <= pcm.length; piece += PIECE) distances.push(distanceOfChannels(pcm.subarray(piece, piece + PIECE)))
  expect(distances.length).toBeGreaterThan(8)
  // An overloaded machine breaks off one side for a moment, which takes seconds to catch up.
  expect(median(distances)).toBeLessThan(100)
})

describe('two programs that only repeat what they are given', () => {
  let microphone: FileHandle
  let computer: FileHandle

  beforeEach(async () => {
    setCaptureGain(1)
    onTestFinished(() => setCaptureGain())
    const openPipes = replaceRecorders()
    engine.start('mic-and-speaker')
    ;[microphone, computer] = await openPipes()
  })
  afterEach(() => Promise.all([microphone.close(), computer.close()]))

  /** The next chunk with both channels. */
  async function nextChunk(): Promise<Int16Array> {
    let pcm = heard()
    while (pcm.length < 4 * CHUNK) {
      await nextTurn()
      pcm = Buffer.concat([pcm, heard()])
    }
    return samplesOf(pcm)
  }

  it.each([
    ['slower', 0.999],
    ['faster', 1.001]
  ])('stay in step for ten minutes while the clock of the computer’s sound is %s', async (_, speed) => {
    let played = 0
    let missing = 0
    let longestDelay = 0
    for (let recorded = 0; recorded < 600 * SAMPLE_RATE; recorded += CHUNK) {
      const count = Math.round((recorded + CHUNK) * speed) - played
      const backlogMs = engine.speakerBacklogMs() + Math.floor(count / 16)
      await computer.write(timeSignal(played, count, speed))
      played += count
      while (engine.speakerBacklogMs() < backlogMs) await nextTurn()

      await microphone.write(timeSignal(recorded, CHUNK, 1))
      const samples = await nextChunk()
      for (let i = 0; i < samples.length; i += 2) {
        if (samples[i + 1] === 0) missing++
        else longestDelay = Math.max(longestDelay, Math.abs(samples[i]! - samples[i + 1]!) * 20)
      }
    }
    expect(longestDelay).toBeLessThan(100)
    expect(missing / (600 * SAMPLE_RATE)).toBeLessThan(0.002)
  })

  it('have a video’s sound dated by when the other side was heard', async () => {
    const agesMs: number[] = []
    const leave = subscribeMeetingMediaAudio(({ arrivalMonotonicNs }) =>
      agesMs.push(Number(process.hrtime.bigint() - BigInt(arrivalMonotonicNs)) / 1e6)
    )
    onTestFinished(leave)
    // From the second chunk on, 30 ms of the other side always wait.
    for (const early of [0, 0.03 * SAMPLE_RATE, 0, 0, 0, 0, 0, 0]) {
      const backlogMs = engine.speakerBacklogMs() + 500
      await computer.write(timeSignal(0, CHUNK + early, 1))
      while (engine.speakerBacklogMs() < backlogMs) await nextTurn()
      await microphone.write(timeSignal(0, CHUNK, 1))
      await nextChunk()
    }
    // A busy machine may take its time between the two looks at the clock, but not each time.
    expect(Math.abs(Math.min(...agesMs.slice(-5)) - 30)).toBeLessThan(5)
  })

  it('stay in step when the app had no time for either', async () => {
    const sound = timeSignal(0, CHUNK, 1)
    const writes = [microphone.write(sound), computer.write(sound)]
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000)
    await Promise.all(writes)
    const samples = await nextChunk()
    expect(samples.filter((_, i) => i % 2 === 1)).toEqual(samples.filter((_, i) => i % 2 === 0))
  })
})
