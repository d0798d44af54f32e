/*
 * Refreshes the output type, reads the native permissions, lets selectInitialCapture choose, and
 * logs the choice before returning it. If the refresh or the permission check rejects, nothing is
 * chosen or logged.
 */
import { refreshOutputType } from '../capture/audio-output.ts'
import type { CaptureSelection } from '../capture/capture-mode.ts'
import { logCaptureRoute } from '../capture/capture-route-log.ts'
import { selectInitialCapture } from '../capture/capture-selection.ts'
import { permissions } from '../core/permissions/permissions.ts'

export interface EchoCancellationWishes {
  echoCancellation: boolean
  echoCancellationSameDeviceBypass: boolean
  echoCancellationStockConfig: boolean
}

/** Chooses what a recording hears, by the sound devices and permissions as they are now. */
export async function selectCapture(wishes: EchoCancellationWishes): Promise<CaptureSelection> {
  await refreshOutputType()
  // Read once, so the choice and the log entry rest on the same answer.
  const { microphone, systemAudioDetail } = await permissions.checkNativePermissions()
  const getSystemAudioPermission = () => systemAudioDetail
  const selection = selectInitialCapture(getSystemAudioPermission, { echoCancellation: wishes.echoCancellation })
  logCaptureRoute('capture-route-selected', {
    ...selection,
    getSystemAudioPermission,
    // Only the log is handed the microphone permission; selectInitialCapture does not get it.
    getMicrophonePermission: () => microphone,
    ...(selection.topology === 'native-aec' && { aecConfig: wishes.echoCancellationStockConfig ? 'stock' : 'tuned' })
  })
  return selection
}
