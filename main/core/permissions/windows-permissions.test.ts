/*
 * Runs WindowsPermissions against two systems. The first is the Linux one with a virtual sound
 * server, where devices come and go for real; the second is a hand-made object that needs the
 * user's consent and whose answers are changed midway. Both tests follow the stored system-audio
 * switch through checks and requests, so each begins with a fresh settings folder.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { WINDOWS_MICROPHONE_SETTINGS_URL } from '#shared/permissions/system-settings-urls.ts'
import { linuxSystem } from './linux-system.ts'
import { isSystemAudioEnabled, setSystemAudioEnabled } from './permission-flags.ts'
import { WindowsPermissions } from './windows-permissions.ts'

const openSettings = vi.fn(() => Promise.resolve())
/**
 * What a check reports once a microphone and the computer's own sound are both there;
 * accessibility stays unknown because this edition never measures it.
 */
const everything = {
  screenRecording: 'granted',
  screenCapture: 'granted',
  microphone: 'granted',
  accessibility: 'unknown',
  systemAudioDetail: 'legacy-granted'
}

let sound: VirtualSound | undefined
afterAll(async () => {
  vi.unstubAllEnvs()
  await sound?.stop()
})

beforeEach(() => {
  openSettings.mockClear()
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'windows-permissions-')))
})

it('tells on Linux what the sound server really has', { timeout: 60_000 }, async () => {
  const permissions = new WindowsPermissions({ ...linuxSystem, openSettings })
  // No sound server answers here, so both devices are missing. Without loopback the check also
  // leaves the switch undecided, hence not-determined.
  vi.stubEnv('PULSE_SERVER', 'unix:/nowhere')
  const nothing = { microphone: 'unavailable', screenRecording: 'not-determined', systemAudioDetail: 'unavailable' }
  expect(await permissions.checkNativePermissions()).toMatchObject(nothing)

  sound = await VirtualSound.start()
  for (const [name, value] of Object.entries(sound.environment)) vi.stubEnv(name, value)
  expect(await permissions.checkNativePermissions()).toEqual(everything)
  expect(await permissions.requestMicrophonePermission()).toBe(true)
  // A stored false counts as a decision, so the next check does not switch the sound on by default
  // again.
  setSystemAudioEnabled(false)
  expect(await permissions.getCurrentSystemAudioPermissionDetail()).toBe('available-not-granted')
  expect(await permissions.requestSystemAudioPermission()).toBe(true)

  // Takes away the virtual microphone but leaves the output, so only the microphone's value may
  // change.
  execFileSync('pactl', ['unload-module', 'module-remap-source'])
  expect(await permissions.checkNativePermissions()).toEqual({ ...everything, microphone: 'unavailable' })
  expect(await permissions.requestMicrophonePermission()).toBe(false)
  // Once, although the microphone was requested twice: the earlier request found it granted and
  // returned before opening anything.
  expect(openSettings).toHaveBeenCalledExactlyOnceWith(WINDOWS_MICROPHONE_SETTINGS_URL)
})

it('waits on Windows for the user to switch system audio on, and off again when it does not arrive', async () => {
  const testLoopback = vi.fn(() => Promise.resolve(true))
  const system = {
    loopbackNeedsConsent: true,
    // A word outside the known statuses has to come out as unknown.
    microphoneAccess: () => Promise.resolve('odd'),
    hasLoopback: vi.fn(() => Promise.resolve(true))
  }
  const permissions = new WindowsPermissions({ ...system, testLoopback, openSettings })
  const before = { microphone: 'unknown', screenRecording: 'not-determined', systemAudioDetail: 'available-not-granted' }
  expect(await permissions.checkNativePermissions()).toMatchObject(before)
  expect(await permissions.requestSystemAudioPermission()).toBe(true)
  // Accessibility passes here even though the check reports it as unknown, because nothing on this
  // edition has to be granted for it.
  expect(await permissions.arePermissionsGranted(['screenRecording', 'accessibility'])).toBe(true)
  expect(await permissions.arePermissionsGranted(['microphone'])).toBe(false)

  system.hasLoopback.mockResolvedValue(false)
  // The two values part ways: screenRecording follows the stored switch, which is still on, while
  // the detail follows the loopback that has just gone.
  expect(await permissions.checkNativePermissions()).toMatchObject({ screenRecording: 'granted', systemAudioDetail: 'unavailable' })
  testLoopback.mockResolvedValue(false)
  await permissions.requestSystemAudioPermission()
  expect(isSystemAudioEnabled()).toBe(false)
})
