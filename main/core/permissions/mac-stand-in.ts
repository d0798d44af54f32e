import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import type { MacSystem } from './mac-permissions.ts'
import { readSoundSystem } from './sound-system.ts'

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
    return this.#answers.microphone ?? ((await readSoundSystem()).hasMicrophone ? 'granted' : 'denied')
  }

  async askForMicrophone(): Promise<boolean> {
    this.#answers.microphone &&= 'granted'
    return (await this.mediaAccess('microphone')) === 'granted'
  }

  async probeScreens(): Promise<void> {}

  isAccessibilityTrusted(): Promise<boolean> {
    return Promise.resolve((this.#answers.accessibility ?? 'granted') === 'granted')
  }

  async isSystemAudioAvailable(): Promise<boolean> {
    const detail = this.#answers.systemAudioDetail
    return detail ? detail !== 'unavailable' : (await readSoundSystem()).hasMonitor
  }

  systemAudioAccess(): Promise<string> {
    return Promise.resolve(this.#answers.screenRecording ?? 'granted')
  }

  askForSystemAudio(): Promise<boolean> {
    this.#answers.screenRecording &&= 'granted'
    return this.isSystemAudioAvailable()
  }

  async openSettings(): Promise<void> {}
}
