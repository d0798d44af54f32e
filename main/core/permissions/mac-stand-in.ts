import { readSoundSystem } from '#native/audio/sound-system.ts'
import { fileDrag } from '#native/shell/file-drag.ts'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { MAC_ACCESSIBILITY_SETTINGS_URL, MAC_SCREEN_CAPTURE_SETTINGS_URL } from '#shared/permissions/system-settings-urls.ts'
import { getAudioCapturePermissionStatus, requestAudioCapturePermission } from '../sound/audio-module.ts'
import { isSystemAudioCaptureAvailable } from '../sound/system-audio-method.ts'
import type { MacSystem } from './mac-permissions.ts'

/**
 * Plays macOS on another system, so that what exists only there runs too. It has what the machine has, unless a test run begins
 * with other answers, and its user says yes to every question.
 */
export class MacStandIn implements MacSystem {
  readonly #answers: Partial<PermissionsStatus>

  constructor(firstAnswers: Partial<PermissionsStatus>) {
    this.#answers = { ...firstAnswers }
  }

  async mediaAccess(kind: 'microphone' | 'screen'): Promise<string> {
    if (kind === 'screen') return this.#answers.screenCapture ?? 'granted'
    return this.#answers.microphone ?? ((await readSoundSystem())?.hasMicrophone ? 'granted' : 'unavailable')
  }

  async askForMicrophone(): Promise<boolean> {
    this.#answers.microphone &&= 'granted'
    return (await this.mediaAccess('microphone')) === 'granted'
  }

  async probeScreens(): Promise<void> {}

  isAccessibilityTrusted(): boolean {
    return (this.#answers.accessibility ?? 'granted') === 'granted'
  }

  isSystemAudioAvailable(): boolean {
    const detail = this.#answers.systemAudioDetail
    return detail ? detail !== 'unavailable' : isSystemAudioCaptureAvailable()
  }

  systemAudioAccess(): string {
    return this.#answers.screenRecording ?? getAudioCapturePermissionStatus()
  }

  async askForSystemAudio(): Promise<boolean> {
    if (!this.#answers.screenRecording) return await requestAudioCapturePermission()
    this.#answers.screenRecording = 'granted'
    return true
  }

  /** An app that is dragged from then on lands in the pane's list. */
  async openSettings(url: string): Promise<void> {
    fileDrag.onDrop = () => {
      if (url === MAC_ACCESSIBILITY_SETTINGS_URL) this.#answers.accessibility = 'granted'
      if (url === MAC_SCREEN_CAPTURE_SETTINGS_URL) this.#answers.screenRecording = this.#answers.screenCapture = 'granted'
    }
  }
}
