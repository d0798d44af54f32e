import { hostPlatform } from '#native/host/host-platform.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import { isEchoCancellationAvailable } from '../core/sound/audio-module.ts'
import { getSystemAudioCaptureMethod, isSystemAudioCaptureAvailable } from '../core/sound/system-audio-method.ts'
import { echoCancellerSupportsOutput, isHeadphonesConnected } from './audio-output.ts'
import type { CaptureMode, CaptureSelection } from './capture-mode.ts'

/** Tells the permission for the computer's own sound as it is now. */
export type GetSystemAudioPermissionDetail = () => SystemAudioPermissionDetail

export interface CaptureWishes {
  /** Whether the user wants the echo of the computer's own sound taken out of the microphone's. */
  echoCancellation?: boolean
}

export function authorizesProcessTap(detail: SystemAudioPermissionDetail): boolean {
  return detail === 'dedicated-granted' || authorizesLegacyCaptureMethod(detail)
}

/** Whether a helper program may capture the computer's own sound. */
export function authorizesLegacyCaptureMethod(detail: SystemAudioPermissionDetail): boolean {
  return detail === 'legacy-granted' || detail === 'dedicated-and-legacy-granted'
}

/** Chooses what a recording that begins now hears, and from where. */
export function selectInitialCapture(getDetail: GetSystemAudioPermissionDetail, wishes: CaptureWishes = {}): CaptureSelection {
  if (wishes.echoCancellation && canUseNativeEchoCancellation(getDetail)) return { mode: 'mic-and-speaker', topology: 'native-aec' }
  return { mode: selectInitialAudioMode(getDetail), topology: 'standard' }
}

/** What a recording hears without the echo canceller. */
export function selectInitialAudioMode(getDetail: GetSystemAudioPermissionDetail): CaptureMode {
  if (!isSystemAudioCaptureAvailable() || !authorizesProcessTap(getDetail())) return 'mic-only'
  // On macOS the microphone would hear the speakers too, and everything said there would be written down twice.
  return hostPlatform() === 'win32' || isHeadphonesConnected() ? 'mic-and-speaker' : 'mic-only'
}

function canUseNativeEchoCancellation(getDetail: GetSystemAudioPermissionDetail): boolean {
  return (
    hostPlatform() === 'darwin' &&
    getSystemAudioCaptureMethod() === 'process-tap' &&
    authorizesProcessTap(getDetail()) &&
    echoCancellerSupportsOutput() &&
    isEchoCancellationAvailable()
  )
}
