/*
 * Takes a recording on a pretended Mac from the microphone alone to microphone and system audio,
 * once the permission is granted and headphones are plugged in. The test opens a Hearing through
 * the provider, then switches virtual sound devices as a user would and reads the mode and the
 * diagnostics.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeAll, expect, it, onTestFinished, vi } from 'vitest'
import { eventually } from '#native/audio/test-support/eventually.ts'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { permissions } from '../core/permissions/permissions.ts'
import { createRecordingProvider } from './create-recording-provider.ts'

// Imports run before ordinary statements, and only a hoisted block sets the variables before the
// modules load.
vi.hoisted(() => {
  process.env.KIROA_HOST_PLATFORM = 'darwin'
  process.env.KIROA_PERMISSIONS = '{"screenRecording":"not-determined","screenCapture":"denied"}'
})

let sound: VirtualSound

provideSound((started) => (sound = started))
beforeAll(() => app.setPath('userData', mkdtempSync(join(tmpdir(), 'mac-recording-'))))

it('hears the others as soon as the user permits it in the call and plugs headphones in', async () => {
  const provider = createRecordingProvider()
  onTestFinished(() => provider.cleanup())
  const wishes = { echoCancellation: false, echoCancellationSameDeviceBypass: false, echoCancellationStockConfig: false }
  const hearing = provider.hear(wishes, provider.sounds.begin({}))
  await hearing.opened
  expect(hearing.mode).toBe('mic-only')
  expect(await permissions.requestSystemAudioPermission()).toBe(true)
  // The app begins to hear of changes a moment after it was told to watch.
  await eventually(async () => {
    // Going to the speakers first makes the headphones a change in each attempt, also when an
    // earlier one went unnoticed.
    await sound.switchOutput('speakers')
    await sound.switchOutput('headphones')
    await vi.waitFor(() => expect(hearing.mode).toBe('mic-and-speaker'), 3000)
  })
  const systemAudio = () => provider.diagnosticsSnapshot().audioCapture?.systemAudio
  await eventually(() => expect(systemAudio()).toMatchObject({ permission: 'dedicated-granted', flowing: true }))
})
