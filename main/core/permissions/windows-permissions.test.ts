import { execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { linuxSystem } from './linux-system.ts'
import { isSystemAudioEnabled, setSystemAudioEnabled } from './permission-flags.ts'
import { WINDOWS_MICROPHONE_SETTINGS_URL, WindowsPermissions } from './windows-permissions.ts'

const openSettings = vi.fn(() => Promise.resolve())
const everything = {
  screenRecording: 'granted',
  screenCapture: 'granted',
  microphone: 'granted',
  accessibility: 'unknown',
  systemAudioDetail: 'legacy-granted'
}

beforeEach(() => {
  openSettings.mockClear()
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'windows-permissions-')))
})

it('tells on Linux what the sound server really has', async () => {
  const permissions = new WindowsPermissions({ ...linuxSystem, openSettings })
  const nothing = { microphone: 'denied', screenRecording: 'not-determined', systemAudioDetail: 'unavailable' }
  expect(await permissions.checkNativePermissions()).toMatchObject(nothing)
  expect(await permissions.requestSystemAudioPermission()).toBe(false)

  await startSoundServer()
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'windows-permissions-')))
  expect(await permissions.checkNativePermissions()).toMatchObject(nothing)
  addDevice('speakers')
  expect(await permissions.checkNativePermissions()).toEqual({ ...everything, microphone: 'denied' })
  expect(await permissions.requestMicrophonePermission()).toBe(false)
  expect(openSettings).toHaveBeenCalledExactlyOnceWith(WINDOWS_MICROPHONE_SETTINGS_URL)

  addDevice('microphone')
  execFileSync('pactl', ['set-default-source', 'microphone.monitor'])
  expect(await permissions.checkNativePermissions()).toEqual(everything)
  expect(await permissions.requestMicrophonePermission()).toBe(true)
  setSystemAudioEnabled(false)
  expect(await permissions.getCurrentSystemAudioPermissionDetail()).toBe('available-not-granted')
  expect(await permissions.requestSystemAudioPermission()).toBe(true)
  expect(await permissions.checkNativePermissions()).toEqual(everything)
})

it('waits on Windows for the user to switch system audio on, and off again when it does not arrive', async () => {
  const testLoopback = vi.fn(() => Promise.resolve(true))
  const system = {
    loopbackNeedsConsent: true,
    microphoneAccess: () => Promise.resolve('odd'),
    hasLoopback: vi.fn(() => Promise.resolve(true))
  }
  const permissions = new WindowsPermissions({ ...system, testLoopback, openSettings })
  const before = { microphone: 'unknown', screenRecording: 'not-determined', systemAudioDetail: 'available-not-granted' }
  expect(await permissions.checkNativePermissions()).toMatchObject(before)
  expect(await permissions.requestSystemAudioPermission()).toBe(true)
  expect(await permissions.arePermissionsGranted(['screenRecording', 'accessibility'])).toBe(true)
  expect(await permissions.arePermissionsGranted(['microphone'])).toBe(false)

  system.hasLoopback.mockResolvedValue(false)
  expect(await permissions.checkNativePermissions()).toMatchObject({ screenRecording: 'granted', systemAudioDetail: 'unavailable' })
  testLoopback.mockResolvedValue(false)
  await permissions.requestSystemAudioPermission()
  expect(isSystemAudioEnabled()).toBe(false)
})

/** A sound server of the test's own, without any device. */
let server: ChildProcess | undefined
const folder = mkdtempSync(join(tmpdir(), 'sound-'))
beforeAll(() => {
  vi.stubEnv('PULSE_SERVER', `unix:${folder}/socket`)
  vi.stubEnv('XDG_RUNTIME_DIR', folder)
})
afterAll(() => {
  server?.kill()
  vi.unstubAllEnvs()
})

async function startSoundServer(): Promise<void> {
  const socket = `module-native-protocol-unix socket=${folder}/socket auth-anonymous=1`
  server = spawn('pulseaudio', ['-n', '--daemonize=no', '--use-pid-file=no', '--exit-idle-time=-1', '-L', socket], { stdio: 'ignore' })
  await vi.waitFor(() => execFileSync('pactl', ['info'], { stdio: 'ignore' }), { timeout: 10_000 })
}

function addDevice(name: string): void {
  execFileSync('pactl', ['load-module', 'module-null-sink', `sink_name=${name}`])
}
