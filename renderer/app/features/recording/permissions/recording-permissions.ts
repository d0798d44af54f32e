import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { systemSettingsUrls } from '../../../base/permissions/system-settings-urls.ts'

/** Leads to the place in the system's settings where a permission is given. */
interface PrivacySettingsLink {
  label: string
  url: string
}

/** Whether a recording can start. It does without the computer's sound, but not without the microphone. */
export function hasRequiredRecordingPermissions(status: PermissionsStatus | undefined, platform: string): boolean {
  return (platform === 'darwin' || platform === 'win32') && status?.microphone === 'granted'
}

/** Where the user can give what a recording is known to lack, for a row of buttons. `base/permissions` has the list of what is missing. */
export function getMissingPermissions(status: PermissionsStatus | undefined, platform: string): PrivacySettingsLink[] {
  const url = systemSettingsUrls(platform).microphone
  const label = platform === 'darwin' ? 'Microphone' : 'Open privacy settings'
  return url && isNotGranted(status?.microphone) ? [{ label, url }] : []
}

function isNotGranted(state: PermissionsStatus['microphone'] | undefined): boolean {
  return state !== undefined && state !== 'granted' && state !== 'unknown'
}
