import type { LaunchAtLoginState } from '#shared/preferences/launch-at-login.ts'

const UNSUPPORTED: LaunchAtLoginState = { supported: false, enabled: false, requiresApproval: false }

export function getLaunchAtLogin(): LaunchAtLoginState {
  return UNSUPPORTED
}

export function setLaunchAtLogin(_isEnabled: boolean): LaunchAtLoginState {
  return UNSUPPORTED
}
