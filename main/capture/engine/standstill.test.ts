import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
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
  const { now } = performance
  onTestFinished(async () => {
    performance.now = now
    engine.stop()
    await Promise.all([microphone.close(), computer.close()])
  })

  let second = 0
  const sound = (seconds: number) => {
    const from = second
    second += seconds
    return [microphone.write(beeps(from, seconds, 0)), computer.write(beeps(from, seconds, firstBeep))]
  }
  const speak = async (seconds: number) => {
    for (const end = second + seconds; second < end - PIECE_S / 2; await delay(1000 * PIECE_S)) await Promise.all(sound(PIECE_S))
  }
  await speak(2)
  performance.now = () => now.call(performance) + 1000 * stillS
  await Promise.all(sound(stillS))
  await speak(1)
  const lengthS = () => Buffer.concat(chunks).length / 4 / SAMPLE_RATE
  await eventually(() => expect(lengthS()).toBeGreaterThan(second - 0.5))
  engine.stop()

  const pcm = Buffer.concat(chunks)
  const [own, other] = [beginnings(pcm, 0), beginnings(pcm, 1)]
  expect([own.length, other.length]).toEqual([second, second - firstBeep + 0.5].map(Math.round))
  for (const [index, time] of other.entries()) expect(Math.abs(time - own[0]! - firstBeep - index)).toBeLessThan(0.4)
})
