import type { PermissionsStatus, PermissionStatus, SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'

export type RequiredPermission = 'microphone' | 'screenRecording' | 'accessibility'

/** What the system lets the app do, and the ways to ask for more. Every check answers, whatever fails. */
export interface NativePermissions {
  checkNativePermissions(): Promise<PermissionsStatus>
  arePermissionsGranted(required: readonly RequiredPermission[]): Promise<boolean>
  getMicrophonePermissionStatus(): Promise<PermissionStatus>
  getCurrentSystemAudioPermissionDetail(): Promise<SystemAudioPermissionDetail>
  requestMicrophonePermission(): Promise<boolean>
  /** Asks again when the app was quit while the system's own question for the microphone was open. */
  resumeInterruptedMicrophoneRequest(): Promise<void>
  /** Asks for the computer's own sound; `openSettings` leads the user to where a refusal can be taken back. */
  requestSystemAudioPermission(openSettings?: () => Promise<void>): Promise<boolean>
  requestScreenCapturePermission(): Promise<void>
  /** Asks for the reading of other apps' windows; the system answers only in its settings, to which `presentGuide` leads. */
  requestAccessibilityPermission(presentGuide?: () => Promise<void>): Promise<boolean>
}

const KNOWN_STATUSES: readonly unknown[] = [
  'granted',
  'denied',
  'not-determined',
  'restricted',
  'unavailable',
  'unknown'
] satisfies PermissionStatus[]

export function toPermissionStatus(answer: unknown): PermissionStatus {
  return KNOWN_STATUSES.includes(answer) ? (answer as PermissionStatus) : 'unknown'
}
