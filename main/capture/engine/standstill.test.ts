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

it.each([
  [5, 'has spoken before', 0.5],
  [20, 'has spoken before', 0.5],
  [60, 'has spoken before', 0.5],
  [20, 'speaks first meanwhile', 3.5]
])('has both sides in step after the app stood still for %i s, when the other one %s', async (stillS, _, firstBeep) => {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'standstill-')))
  setSystemAudioEnabled(true)
  const openPipes = replaceRecorders()
  const engine = new AudioCaptureEngine(() => 'legacy-granted')
  const chunks: Buffer[] = []
  engine.on('capture:audio', (chunk) => chunks.push(chunk))
  engine.start('mic-and-speaker')
  const [microphone, computer] = await openPipes()
  // A clock that goes with the sound: a busy machine may take its time to bring it here.
  let now = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const readings = [vi.spyOn(EchoFreeMicrophone.prototype, 'hear'), vi.spyOn(EchoFreeMicrophone.prototype, 'hearComputer')]
  onTestFinished(async () => {
    vi.restoreAllMocks()
    engine.stop()
    await Promise.all([microphone.close(), computer.close()])
  })

  let second = 0
  /** Both speak for so long, and it has been read. */
  const speak = async (seconds: number) => {
    await Promise.all([microphone.write(beeps(second, seconds, 0)), computer.write(beeps(second, seconds, firstBeep))])
    second += seconds
    const readS = () => readings.map(({ mock }) => mock.calls.reduce((sum, [chunk]) => sum + chunk.length / 2 / SAMPLE_RATE, 0))
    while (Math.min(...readS()) < second - PIECE_S / 2) await delay(1)
  }
  const speakOn = async (pieces: number) => {
    for (; pieces > 0; pieces--) {
      now += 1000 * PIECE_S
      await speak(PIECE_S)
    }
  }
  await speakOn(20)
  now += 1000 * stillS
  // A microphone that delivers nothing for ten seconds would be taken for broken, and all at once can take longer.
  for (let rest = stillS; rest > 0; rest -= 5) await speak(5)
  await speakOn(10)
  engine.stop()

  const pcm = Buffer.concat(chunks)
  const [own, other] = [beginnings(pcm, 0), beginnings(pcm, 1)]
  expect([own.length, other.length]).toEqual([stillS + 3, stillS + 3 - Math.floor(firstBeep)])
  for (const [index, time] of other.entries()) expect(Math.abs(time - own[0]! - firstBeep - index)).toBeLessThan(0.4)
})
