import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { replaceProgram } from '#native/audio/test-support/replace-program.ts'
import { app } from '#native/shell/app.ts'
import { AudioCaptureEngine } from '../capture/engine/audio-capture-engine.ts'
import { Hearing } from './hearing.ts'
import { SoundFiles } from './sound-files.ts'

/** Hears what a shell script records in place of a microphone. */
async function open(script: string) {
  const folder = mkdtempSync(join(tmpdir(), 'hearing-'))
  app.setPath('userData', folder)
  replaceProgram('parec', script)
  const selectCapture = () => Promise.resolve({ mode: 'mic-and-speaker' as const, topology: 'standard' as const })
  const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }
  const tools = { engine: new AudioCaptureEngine(() => 'unavailable'), selectCapture }
  const hear = (earlier?: Hearing) => new Hearing(tools, wishes, new SoundFiles(() => folder).begin({}), earlier)
  const hearing = hear()
  await hearing.opened
  return { hear, hearing }
}

function standStill(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
}

it('opens no microphone after it was closed, though the last one broke off while the app was busy', async () => {
  const starts = join(mkdtempSync(join(tmpdir(), 'starts-')), 'starts')
  const { hearing } = await open(`echo start >> ${starts}; sleep 0.2; head -c 3200 /dev/zero`)
  // Until the recorder has written and ended.
  standStill(500)
  await delay(200)
  hearing.close()
  await delay(2500)
  expect(readFileSync(starts, 'utf8')).toBe('start\n')
})

it('hears what was said while the app stood still, and leaves the open microphone to the next one after that', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'standstill-'))
  const [starts, begin, end] = ['starts', 'begin', 'end'].map((name) => join(folder, name)) as [string, string, string]
  const speak = 'head -c 3200 /dev/zero; sleep 0.1'
  const pile = `until [ -e ${begin} ]; do ${speak}; done; head -c 48000 /dev/zero; touch ${end}`
  const { hear, hearing } = await open(`echo start >> ${starts}; ${pile}; while :; do ${speak}; done`)
  await eventually(() => expect(hearing.log.lengthMs).toBeGreaterThan(300))
  const before = hearing.log.lengthMs
  writeFileSync(begin, '')
  // However long the recorder takes on a busy machine.
  do standStill(2000)
  while (!existsSync(end))
  const finished = hearing.finish()
  // Whoever presses Stop twice, or another meeting's button, cuts nothing off.
  const next = hear(hearing)
  expect([hearing.isOpen, hearing.isListening, next.isOpen]).toEqual([false, true, true])
  await finished
  expect(hearing.log.lengthMs - before).toBeGreaterThanOrEqual(1500)
  expect(hearing.isListening).toBe(false)
  await next.opened
  await eventually(() => expect(next.log.lengthMs).toBeGreaterThan(300))
  expect([next.mode, readFileSync(starts, 'utf8')]).toEqual([hearing.mode, 'start\n'])
  next.close()
})
