/** "restricted" is what somebody else forbids this user, and "unavailable" what the computer does not have. */
export type PermissionStatus = 'granted' | 'denied' | 'not-determined' | 'restricted' | 'unavailable' | 'unknown'

/**
 * Which ways of hearing the computer's own sound are open. On macOS "dedicated" is the permission for system audio
 * alone and "legacy" the one for screen recording, which brings the sound with it.
 */
export type SystemAudioPermissionDetail =
  'unavailable' | 'unknown' | 'dedicated-granted' | 'legacy-granted' | 'dedicated-and-legacy-granted' | 'denied' | 'available-not-granted'

export interface PermissionsStatus {
  /** The computer's own sound, in spite of the name. */
  screenRecording: PermissionStatus
  /** Video of a screen or a window. */
  screenCapture: PermissionStatus
  microphone: PermissionStatus
  accessibility: PermissionStatus
  systemAudioDetail: SystemAudioPermissionDetail
}
