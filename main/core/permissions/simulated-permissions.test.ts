import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { linuxSystem } from './linux-system.ts'
import { MacPermissions } from './mac-permissions.ts'
import { MacStandIn } from './mac-stand-in.ts'
import { simulatedPermissions } from './simulated-permissions.ts'
import { WindowsPermissions } from './windows-permissions.ts'

app.setPath('userData', mkdtempSync(join(tmpdir(), 'simulated-permissions-')))
afterEach(() => void vi.unstubAllEnvs())

it('lets a test run set each value of the Windows edition', async () => {
  const values = {
    microphone: 'restricted',
    screenRecording: 'denied',
    screenCapture: 'denied',
    accessibility: 'granted',
    systemAudioDetail: 'unknown'
  }
  // The variable is read when simulatedPermissions() is called, so it has to be set before the
  // permissions are built.
  vi.stubEnv('KIROA_PERMISSIONS', JSON.stringify(values))
  // The system is still asked, but the simulated values are spread over its answers last and win.
  expect(await new WindowsPermissions(linuxSystem, simulatedPermissions()).checkNativePermissions()).toEqual(values)
})

it('lets a test run of the macOS edition begin before the user has answered', async () => {
  vi.stubEnv('KIROA_PERMISSIONS', '{"microphone":"not-determined","screenRecording":"not-determined","screenCapture":"denied"}')
  const permissions = new MacPermissions(new MacStandIn(simulatedPermissions()))
  expect(await permissions.arePermissionsGranted(['microphone'])).toBe(false)
  expect(await permissions.requestMicrophonePermission()).toBe(true)
  expect(await permissions.arePermissionsGranted(['microphone'])).toBe(true)
})
