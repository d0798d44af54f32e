import {
  MAC_MICROPHONE_SETTINGS_URL,
  MAC_SYSTEM_AUDIO_SETTINGS_URL,
  WINDOWS_MICROPHONE_SETTINGS_URL
} from '#shared/permissions/system-settings-urls.ts'

/** Where the system's settings give a permission. Only macOS has such a place for the computer's sound and the screen. */
export function systemSettingsUrls(platform: string): { microphone?: string; screenRecording?: string } {
  if (platform === 'darwin') return { microphone: MAC_MICROPHONE_SETTINGS_URL, screenRecording: MAC_SYSTEM_AUDIO_SETTINGS_URL }
  // The Windows edition runs on Linux too, so the machine itself is asked.
  return navigator.platform.startsWith('Win') ? { microphone: WINDOWS_MICROPHONE_SETTINGS_URL } : {}
}
