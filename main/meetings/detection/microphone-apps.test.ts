import { execFile } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, it, onTestFinished, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { queryAudioHelper } from '../../core/sound/audio-helper.ts'
import { MicrophoneApps } from './microphone-apps.ts'

vi.mock('../../core/sound/audio-helper.ts', { spy: true })
app.setPath('userData', mkdtempSync(join(tmpdir(), 'microphone-apps-')))
const run = promisify(execFile)

it('starts no program while nothing changes, and misses no change', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const sound = await VirtualSound.start()
  onTestFinished(() => sound.stop())
  Object.assign(process.env, sound.environment)
  const microphone = new MicrophoneApps()
  onTestFinished(() => microphone.stop())
  const questions = () => vi.mocked(queryAudioHelper).mock.calls.length
  const settlesOn = async (...apps: string[]) => {
    await vi.waitFor(async () => expect(await microphone.read()).toEqual(apps), 10_000)
    await vi.waitFor(async () => {
      const before = questions()
      await microphone.read()
      expect(questions()).toBe(before)
    }, 10_000)
  }

  expect([await microphone.read(), await microphone.read()]).toEqual([[], []])
  expect(questions()).toBe(2)
  await vi.waitFor(async () => {
    const { stdout } = await run('pactl', ['list', 'clients'])
    // The one that asks, and the one that listens.
    expect(stdout.match(/application\.process\.binary = "pactl"/g)).toHaveLength(2)
  }, 10_000)
  vi.setSystemTime(Date.now() + 10_000)
  await settlesOn()
  const leaveCall = await sound.runApp('zoom', 'records', 'microphone')
  await settlesOn('zoom.exe')
  leaveCall()
  await settlesOn()

  await sound.stop()
  await vi.waitFor(async () => expect(await microphone.read()).toBeUndefined(), 10_000)
}, 60_000)
