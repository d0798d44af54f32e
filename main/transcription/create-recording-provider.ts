import { hostPlatform } from '#native/host/host-platform.ts'
import type { SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import type { CaptureSelection } from '#shared/recording/capture-mode.ts'
import { isHeadphonesConnected, refreshOutputType } from '../capture/audio-output.ts'
import { logCaptureRoute } from '../capture/capture-route-log.ts'
import { selectInitialCapture } from '../capture/capture-selection.ts'
import { aecConfigName } from '../capture/echo-canceller-log.ts'
import { AudioCaptureEngine } from '../capture/engine/audio-capture-engine.ts'
import { detach } from '../core/detach.ts'
import { permissions } from '../core/permissions/permissions.ts'
import { isSystemAudioCaptureAvailable } from '../core/sound/system-audio-method.ts'
import { speakerIdentification } from '../speakers/speaker-identification.ts'
import type { EchoCancellationWishes } from './hearing.ts'
import { GatewayRecordingProvider } from './gateway-recording-provider.ts'
import { log } from './provider-log.ts'

/** Makes the provider that records with the computer's own sound devices. */
export function createRecordingProvider(): GatewayRecordingProvider {
  const engine = new AudioCaptureEngine(getSystemAudioPermission)
  return new GatewayRecordingProvider({ engine, selectCapture, speakerNaming: speakerIdentification })
}

/** Only macOS has to be asked. Elsewhere the app's own setting decides, and an output that is away for a moment is no refusal. */
function getSystemAudioPermission(): SystemAudioPermissionDetail | Promise<SystemAudioPermissionDetail> {
  if (hostPlatform() === 'darwin') return permissions.getCurrentSystemAudioPermissionDetail()
  return isSystemAudioCaptureAvailable() ? 'legacy-granted' : 'available-not-granted'
}

/** Chooses what a recording hears. The user is speaking already, so what only the log needs is asked for later. */
async function selectCapture(wishes: EchoCancellationWishes): Promise<CaptureSelection> {
  const systemAudioPermission = await getSystemAudioPermission()
  const selection = selectInitialCapture(systemAudioPermission, wishes)
  const logSelection = async () => {
    const [microphonePermission] = await Promise.all([permissions.getMicrophonePermissionStatus(), refreshOutputType()])
    const headphones = isHeadphonesConnected() ? 'connected' : 'disconnected'
    log.info('Audio mode: %s, topology: %s (headphones: %s)', selection.mode, selection.topology, headphones)
    await logCaptureRoute('capture-route-selected', {
      ...selection,
      systemAudioPermission,
      microphonePermission,
      ...(selection.topology === 'native-aec' && { aecConfig: aecConfigName(wishes.echoCancellationStockConfig) })
    })
  }
  detach(logSelection(), 'log the capture route')
  return selection
}
