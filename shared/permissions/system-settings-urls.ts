/**
 * Holds the addresses that open the system's privacy settings at one pane. The macOS ones append a
 * pane's name to this prefix, so its closing underscore must stay.
 */
const PRIVACY_PANES = 'x-apple.systempreferences:com.apple.preference.security?Privacy_'

export const MAC_SCREEN_CAPTURE_SETTINGS_URL = `${PRIVACY_PANES}ScreenCapture`
/** System audio has its switch on the pane of screen capture. */
export const MAC_SYSTEM_AUDIO_SETTINGS_URL = `${PRIVACY_PANES}ScreenCapture`
export const MAC_MICROPHONE_SETTINGS_URL = `${PRIVACY_PANES}Microphone`
export const MAC_ACCESSIBILITY_SETTINGS_URL = `${PRIVACY_PANES}Accessibility`
export const FULL_DISK_ACCESS_SETTINGS_URL = `${PRIVACY_PANES}AllFiles`
export const WINDOWS_MICROPHONE_SETTINGS_URL = 'ms-settings:privacy-microphone'
