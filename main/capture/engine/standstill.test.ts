import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import { EchoFreeMicrophone } from '#native/audio/echo/echo-free-microphone.ts'
import { app } from '#native/shell/app.ts'
import { setSystemAudioEnabled } from '../../core/permissions/permission-flags.ts'
import { bytesOf, SAMPLE_RATE, samplesOf } from '../../core/sound/pcm16.ts'
import { replaceRecorders } from '../test-support/replace-recorders.ts'
import { AudioCaptureEngine } from './audio-capture-engine.ts'

vi.setConfig({ testTimeout: 60_000 })

const PIECE_S = 0.1
/** The sides, by their channels. */
const [USER, OTHER] = [0, 1] as const
const BOTH: readonly (0 | 1)[] = [USER, OTHER]

/** So many seconds. From the first beep on, there is one in each second. */
function beeps(from: number, seconds: number, first: number): Buffer {
  const samples = Int16Array.from({ length: Math.round(seconds * SAMPLE_RATE) }, (_, i) => {
    const time = from + i / SAMPLE_RATE - first
    return time >= 0 && time % 1 < 0.2 ? 9000 * Math.sin(2 * Math.PI * (first === 0 ? 500 : 1000) * time) : 0
  })
  return bytesOf(samples)
}

/** When each beep of a channel begins, in seconds. */
function beginnings(pcm: Buffer, channel: 0 | 1): number[] {
  const times: number[] = []
  for (const [i, sample] of samplesOf(pcm).entries()) {
    const time = i / 2 / SAMPLE_RATE
    if (i % 2 === channel && Math.abs(sample) > 3000 && time - (times.at(-1) ?? -1) > 0.4) times.push(time)
  }
  return times
}

/** A recording in which both sides beep, the other one from this second on. */
async function startRecording(firstBeep = 0.5) {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'standstill-')))
  setSystemAudioEnabled(true)
  const openPipes = replaceRecorders()
  const engine = new AudioCaptureEngine(() => 'legacy-granted')
  const chunks: Buffer[] = []
  engine.on('capture:audio', (chunk) => chunks.push(chunk))
  engine.start('mic-and-speaker')
  const pipes = await openPipes()
  // A clock that goes with the sound: a busy machine may take its time to bring it here.
  let now = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const readings = [vi.spyOn(EchoFreeMicrophone.prototype, 'hear'), vi.spyOn(EchoFreeMicrophone.prototype, 'hearComputer')]
  onTestFinished(async () => {
    vi.restoreAllMocks()
    engine.stop()
    await Promise.all(pipes.map((pipe) => pipe.close()))
  })

  const saidS = [0, 0]
  const say = async (seconds: number, sides = BOTH) => {
    await Promise.all(sides.map((side) => pipes[side]!.write(beeps(saidS[side]!, seconds, side * firstBeep))))
    for (const side of sides) saidS[side]! += seconds
  }
  /** These sides speak for so long, and it has been read. */
  const speak = async (seconds: number, sides = BOTH) => {
    await say(seconds, sides)
    const readS = (side: number) => readings[side]!.mock.calls.reduce((sum, [chunk]) => sum + chunk.length / 2 / SAMPLE_RATE, 0)
    while (sides.some((side) => readS(side) < saidS[side]! - PIECE_S / 2)) await delay(1)
  }
  return {
    speakOn: async (seconds: number) => {
      for (let pieces = seconds / PIECE_S; pieces > 0; pieces--) {
        now += 1000 * PIECE_S
        await speak(PIECE_S)
      }
    },
    /** The microphone delivers nothing while the other side speaks. */
    hangMicrophone: async (seconds: number) => {
      for (let pieces = seconds / PIECE_S; pieces > 0; pieces--) {
        now += 1000 * PIECE_S
        await say(PIECE_S, [OTHER])
      }
      // Nothing tells when it has been read.
      await delay(1000)
    },
    /** The app stands still while they speak, and then reads what these have said. */
    standStill: async (seconds: number, sides = BOTH) => {
      now += 1000 * seconds
      await speak(seconds, sides)
    },
    /** Answers when each beep of the user and of the other side began. */
    stop: () => {
      engine.stop()
      const pcm = Buffer.concat(chunks)
      return [beginnings(pcm, 0), beginnings(pcm, 1)] as const
    }
  }
}

it.each([
  [5, 'has spoken before', 0.5],
  [20, 'has spoken before', 0.5],
  [60, 'has spoken before', 0.5],
  [20, 'speaks first meanwhile', 3.5]
])('has both sides in step after the app stood still for %i s, when the other one %s', async (stillS, _, firstBeep) => {
  const recording = await startRecording(firstBeep)
  await recording.speakOn(2)
  await recording.standStill(stillS)
  await recording.speakOn(1)
  const [own, other] = recording.stop()
  expect([own.length, other.length]).toEqual([stillS + 3, stillS + 3 - Math.floor(firstBeep)])
  for (const [index, time] of other.entries()) expect(Math.abs(time - own[0]! - firstBeep - index)).toBeLessThan(0.4)
})

it('keeps all that the user said while the app stood still, also when a Stop comes before the other side has been read', async () => {
  const recording = await startRecording()
  await recording.speakOn(2)
  await recording.standStill(30, [USER])
  expect(recording.stop()[USER]).toHaveLength(32)
})

it('keeps what the other side said until a Stop while the microphone delivered nothing', async () => {
  const recording = await startRecording()
  await recording.speakOn(2)
  await recording.hangMicrophone(6)
  expect(recording.stop()[OTHER]).toHaveLength(8)
})
