import { hostPlatform } from '#native/host/host-platform.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { CaptureMode, CaptureSelection } from '#shared/recording/capture-mode.ts'
import { isEchoCancellationAvailable } from '../core/sound/audio-module.ts'
import { getSystemAudioCaptureMethod, isSystemAudioCaptureAvailable } from '../core/sound/system-audio-method.ts'
import { echoCancellerSupportsOutput, isHeadphonesConnected } from './audio-output.ts'

export function authorizesProcessTap(detail: SystemAudioPermissionDetail): boolean {
  return detail === 'dedicated-granted' || authorizesLegacyCaptureMethod(detail)
}

/** Whether a helper program may capture the computer's own sound. */
export function authorizesLegacyCaptureMethod(detail: SystemAudioPermissionDetail): boolean {
  return detail === 'legacy-granted' || detail === 'dedicated-and-legacy-granted'
}

/** Chooses what a recording that begins now hears, and from where. */
export function selectInitialCapture(
  detail: SystemAudioPermissionDetail,
  { echoCancellation }: { echoCancellation?: boolean }
): CaptureSelection {
  if (echoCancellation && canUseNativeEchoCancellation(detail)) return { mode: 'mic-and-speaker', topology: 'native-aec' }
  return { mode: selectInitialAudioMode(detail), topology: 'standard' }
}

/** What a recording hears without the echo canceller. */
export function selectInitialAudioMode(detail: SystemAudioPermissionDetail): CaptureMode {
  if (!isSystemAudioCaptureAvailable() || !authorizesProcessTap(detail)) return 'mic-only'
  // On macOS the microphone would hear the speakers too, and everything said there would be written down twice.
  return hostPlatform() === 'win32' || isHeadphonesConnected() ? 'mic-and-speaker' : 'mic-only'
}

function canUseNativeEchoCancellation(detail: SystemAudioPermissionDetail): boolean {
  return (
    hostPlatform() === 'darwin' &&
    getSystemAudioCaptureMethod() === 'process-tap' &&
    authorizesProcessTap(detail) &&
    echoCancellerSupportsOutput() &&
    isEchoCancellationAvailable()
  )
}
