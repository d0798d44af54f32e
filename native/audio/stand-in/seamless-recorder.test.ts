/*
 * Checks that SeamlessRecorder joins the sound of two devices byte for byte. Named pipes play the
 * devices, and both carry parts of the same random noise, so any gap or repeat shows in the
 * comparison.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { eventually } from '../test-support/eventually.ts'
import { replaceRecorder } from '../test-support/replace-recorder.ts'
import { SeamlessRecorder } from './seamless-recorder.ts'

/**
 * Samples in a millisecond at 16 kHz.
 */
const MS = 16
/** Two seconds in which no two moments are alike. */
const room = Int16Array.from({ length: 2000 * MS }, () => 8000 * (Math.random() - 0.5))

/** What a device delivers that hears the room from one moment to another. */
function hear(fromMs: number, toMs: number, loudness = 1): Buffer {
  return Buffer.from(room.slice(fromMs * MS, toMs * MS).map((sample) => sample * loudness).buffer)
}

/** A device whose sound the test writes. */
async function plugIn(recorder: SeamlessRecorder) {
  const device = join(mkdtempSync(join(tmpdir(), 'device-')), 'sound')
  execFileSync('mkfifo', [device])
  recorder.record(device)
  // Opening a pipe to write waits for its reader, so the recorder must have been started before.
  const sound = await open(device, 'w')
  onTestFinished(() => sound.close())
  return sound
}

it.each([
  ['later', 300],
  ['sooner', 450]
])('goes on without a gap or a repeat on a device that delivers %s', async (_, startMs) => {
  replaceRecorder('for option; do case $option in --device=*) exec cat "${option#--device=}"; esac; done')
  let heard = Buffer.alloc(0)
  const recorder = new SeamlessRecorder({ onAudio: (chunk) => (heard = Buffer.concat([heard, chunk])), onEnd: () => undefined })
  onTestFinished(() => recorder.stop())
  const before = hear(0, 1000)
  await (await plugIn(recorder)).write(before)
  await eventually(() => expect(heard.equals(before)).toBe(true))

  const next = await plugIn(recorder)
  // 650 ms are more than the 600 ms that the recorder waits for. From 300 ms on, 700 ms are
  // repeated: this whole write and 50 ms of the next. From 450 ms on, 550 ms are repeated, and
  // this write already ends with 100 ms of news.
  await next.write(hear(startMs, startMs + 650, 0.5))
  await next.write(hear(startMs + 650, 1500, 0.5))
  const whole = Buffer.concat([before, hear(1000, 1500, 0.5)])
  await eventually(() => expect(heard.equals(whole)).toBe(true))
})
