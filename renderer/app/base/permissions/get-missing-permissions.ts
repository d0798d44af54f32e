import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'

/** What a recording needs: the user's voice, and what the others say. */
export const ALL_PERMISSION_KEYS = ['microphone', 'screenRecording'] as const

export type RecordingPermission = (typeof ALL_PERMISSION_KEYS)[number]

/** Which of these permissions the user still has to give. Until the status is known, that is all of them. */
export function getMissingPermissions(status: PermissionsStatus | undefined): RecordingPermission[] {
  return ALL_PERMISSION_KEYS.filter((key) => status?.[key] !== 'granted' && !isOutOfReach(key, status))
}

/** Whether there is nothing that the user could permit, such as a microphone on a computer without one. Waiting for it would never end. */
export function isOutOfReach(key: RecordingPermission, status: PermissionsStatus | undefined): boolean {
  return status?.[key] === 'unavailable' || (key === 'screenRecording' && status?.systemAudioDetail === 'unavailable')
}
