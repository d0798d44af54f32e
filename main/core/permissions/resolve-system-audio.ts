import type { PermissionsStatus, PermissionStatus } from '#shared/permissions/permissions-status.ts'

export type SystemAudioPermission = Pick<PermissionsStatus, 'screenRecording' | 'systemAudioDetail'>

/** Joins what macOS says of its two permissions that open the computer's own sound with what the app has seen itself. */
export function resolveSystemAudioPermission(state: {
  isAvailable: boolean
  /** The permission for system audio alone. */
  dedicated: PermissionStatus
  /** The permission for screen recording, which brings the sound with it. */
  legacy: PermissionStatus
  wasVerified: boolean
  wasRequested: boolean
}): SystemAudioPermission {
  const { isAvailable, dedicated, legacy, wasVerified, wasRequested } = state
  if (!isAvailable) return { screenRecording: 'unknown', systemAudioDetail: 'unavailable' }
  if (dedicated === 'granted' && legacy === 'granted')
    return { screenRecording: 'granted', systemAudioDetail: 'dedicated-and-legacy-granted' }
  if (dedicated === 'granted') return { screenRecording: 'granted', systemAudioDetail: 'dedicated-granted' }
  if (legacy === 'granted') return { screenRecording: 'granted', systemAudioDetail: 'legacy-granted' }
  if (dedicated === 'denied') return { screenRecording: 'denied', systemAudioDetail: 'denied' }
  if (wasVerified) return { screenRecording: 'granted', systemAudioDetail: 'dedicated-granted' }
  return { screenRecording: wasRequested ? 'denied' : 'not-determined', systemAudioDetail: 'available-not-granted' }
}
