/*
 * Drives LaunchAtLogin with a made-up login item whose status the test can change, to show that
 * answers come from the system's status and not from the value that was asked for.
 */
import { expect, it } from 'vitest'
import type { LoginItemStatus } from '#native/shell/login-item.ts'
import { LaunchAtLogin } from './launch-at-login.ts'

it('answers what the system has made of the wish', async () => {
  let status: LoginItemStatus = 'not-registered'
  const item = {
    getStatus: () => Promise.resolve(status),
    // Switching on ends in requires-approval, so set(true) has to answer enabled: false.
    setEnabled: (isEnabled: boolean) => {
      // The user has forbidden it in the system's settings.
      status = isEnabled ? 'requires-approval' : 'not-registered'
      return Promise.resolve()
    }
  }
  const launchAtLogin = new LaunchAtLogin(item)
  expect(await launchAtLogin.get()).toEqual({ supported: true, enabled: false, requiresApproval: false })
  expect(await launchAtLogin.set(true)).toEqual({ supported: true, enabled: false, requiresApproval: true })
  // Changed behind the object's back, as a user could do; the next get must see it, so no earlier
  // answer may be kept.
  status = 'enabled'
  expect(await launchAtLogin.get()).toEqual({ supported: true, enabled: true, requiresApproval: false })
  expect(await launchAtLogin.set(false)).toEqual({ supported: true, enabled: false, requiresApproval: false })
})
