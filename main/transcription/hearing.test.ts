import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { replaceProgram } from '#native/audio/test-support/replace-program.ts'
import { app } from '#native/shell/app.ts'
import { AudioCaptureEngine } from '../capture/engine/audio-capture-engine.ts'
import { Hearing } from './hearing.ts'
import { SoundFiles } from './sound-files.ts'

it('opens no microphone after it was closed, though the last one broke off while the app was busy', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hearing-'))
  app.setPath('userData', folder)
  const starts = join(folder, 'starts')
  replaceProgram('parec', `echo start >> ${starts}; sleep 0.2; head -c 3200 /dev/zero`)
  const selectCapture = () => Promise.resolve({ mode: 'mic-and-speaker' as const, topology: 'standard' as const })
  const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }
  const hearing = new Hearing(
    { engine: new AudioCaptureEngine(() => 'unavailable'), selectCapture },
    wishes,
    new SoundFiles(() => folder).begin({})
  )
  await hearing.opened
  // Until the recorder has written and ended.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500)
  await delay(200)
  hearing.close()
  await delay(2500)
  expect(readFileSync(starts, 'utf8')).toBe('start\n')
})
