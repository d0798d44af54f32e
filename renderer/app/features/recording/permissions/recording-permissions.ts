import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { MAC_MICROPHONE_SETTINGS_URL, WINDOWS_MICROPHONE_SETTINGS_URL } from '#shared/permissions/system-settings-urls.ts'

/** Leads to the place in the system's settings where a permission is given. */
interface PrivacySettingsLink {
  label: string
  url: string
}

const MICROPHONE_LINKS: Partial<Record<string, PrivacySettingsLink>> = {
  darwin: { label: 'Microphone', url: MAC_MICROPHONE_SETTINGS_URL },
  win32: { label: 'Open privacy settings', url: WINDOWS_MICROPHONE_SETTINGS_URL }
}

/** Whether a recording can start. It does without the computer's sound, but not without the microphone. */
export function hasRequiredRecordingPermissions(status: PermissionsStatus | undefined, platform: string): boolean {
  return (platform === 'darwin' || platform === 'win32') && status?.microphone === 'granted'
}

/** Where the user can give what a recording is known to lack. */
export function getMissingPermissions(status: PermissionsStatus | undefined, platform: string): PrivacySettingsLink[] {
  const link = MICROPHONE_LINKS[platform]
  return link && isNotGranted(status?.microphone) ? [link] : []
}

function isNotGranted(state: PermissionsStatus['microphone'] | undefined): boolean {
  return state !== undefined && state !== 'granted' && state !== 'unknown'
}
