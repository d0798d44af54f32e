import { hostPlatform } from '#native/host/host-platform.ts'
import { logger } from '../log/logger.ts'
import { isSystemAudioEnabled } from '../permissions/permission-flags.ts'
import { isAudioHelperInstalled } from './audio-helper.ts'
import { isProcessTapAvailable } from './audio-module.ts'

/** How the computer's own sound is captured. */
export type SystemAudioMethod = 'none' | 'process-tap' | 'screencapturekit' | 'wasapi-loopback'

const log = logger.child({ service: 'AudioDevice' })

/** The way to the computer's own sound on this machine, as it is now. */
export function getSystemAudioCaptureMethod(): SystemAudioMethod {
  if (hostPlatform() === 'win32') return isAudioHelperInstalled() && isSystemAudioEnabled() ? 'wasapi-loopback' : 'none'
  if (isProcessTapAvailable()) return 'process-tap'
  return isAudioHelperInstalled() ? 'screencapturekit' : 'none'
}

export function isSystemAudioCaptureAvailable(): boolean {
  const isAvailable = getSystemAudioCaptureMethod() !== 'none'
  if (!isAvailable && hostPlatform() === 'darwin') {
    log.warn('Neither Process Tap nor audio-capture binary available — system audio capture unavailable')
  }
  return isAvailable
}

/** Whether a recording can go on in another mode when the sound devices change. */
export function supportsMidRecordingModeChange(): boolean {
  return hostPlatform() === 'darwin' && isSystemAudioCaptureAvailable()
}

/** Logs once what recordings will hear. */
export function logAudioDeviceStatus(): void {
  const method = getSystemAudioCaptureMethod()
  log.info('Audio capture method: %s, platform=%s', method, hostPlatform())
  if (method !== 'none') return
  log.warn(
    'System audio capture unavailable — recording will capture microphone only. %s',
    hostPlatform() === 'darwin'
      ? 'Process Tap needs macOS 14.2 or later; the screen-capture audio helper must be built.'
      : 'The loopback helper must be built, and system audio switched on in the settings.'
  )
}
