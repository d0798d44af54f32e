import { logger } from '../log/logger.ts'
import { settings } from '../storage.ts'

const SYSTEM_AUDIO_KEY = 'permissions.systemAudioEnabled'
const MICROPHONE_REQUEST_KEY = 'permissions.microphoneRequestPending'

const log = logger.child({ service: 'SystemAudioPreference' })

/** Whether the computer's own sound has been seen to reach the app; on Windows it is captured only then. */
export function isSystemAudioEnabled(): boolean {
  return settings().get(SYSTEM_AUDIO_KEY) === true
}

export function setSystemAudioEnabled(isEnabled: boolean): void {
  settings().set(SYSTEM_AUDIO_KEY, isEnabled)
  log.info('System-audio capture %s', isEnabled ? 'enabled' : 'disabled')
}

/** False as long as nobody has said yes or no to capturing the computer's own sound. */
export function isSystemAudioDecided(): boolean {
  return settings().has(SYSTEM_AUDIO_KEY)
}

/** Whether the system's question for the microphone is open, or was when the app ended. */
export function isMicrophoneRequestPending(): boolean {
  return settings().get(MICROPHONE_REQUEST_KEY) === true
}

export function setMicrophoneRequestPending(isPending: boolean): void {
  settings().set(MICROPHONE_REQUEST_KEY, isPending)
}
