/*
 * Answers the app's permission questions from a WindowsSystem and one stored switch for system
 * audio. Nearly all reads go through checkNativePermissions, which asks the system, reads the
 * switch and lays simulated answers on top, so a test run's values also reach the narrower
 * getters. Requests either open the settings or try the sound and store the outcome, which later
 * checks then report.
 */
import type { PermissionsStatus, PermissionStatus, SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import { WINDOWS_MICROPHONE_SETTINGS_URL } from '#shared/permissions/system-settings-urls.ts'
import { detach } from '../detach.ts'
import { logger } from '../log/logger.ts'
import { toPermissionStatus, type NativePermissions, type RequiredPermission } from './native-permissions.ts'
import { isSystemAudioDecided, isSystemAudioEnabled, setSystemAudioEnabled } from './permission-flags.ts'

const log = logger.child({ service: 'Permissions' })

/** What Windows, or a system in its place, can be asked. */
export interface WindowsSystem {
  /**
   * The answer is free text; whatever is not a known status is turned into unknown.
   */
  microphoneAccess(): Promise<string>
  /** Whether there is a way to the computer's own sound. */
  hasLoopback(): Promise<boolean>
  /** Whether the user has to switch the capture of that sound on before it is used. */
  readonly loopbackNeedsConsent: boolean
  /** Tries whether the computer's own sound really arrives. */
  testLoopback(): Promise<boolean>
  openSettings(url: string): Promise<void>
}

/** The permissions of Windows, which asks the user nothing: what is not there yet is switched on in its settings. */
export class WindowsPermissions implements NativePermissions {
  readonly #system: WindowsSystem
  readonly #simulated: Partial<PermissionsStatus>

  constructor(system: WindowsSystem, simulated: Partial<PermissionsStatus> = {}) {
    this.#system = system
    this.#simulated = simulated
  }

  async checkNativePermissions(): Promise<PermissionsStatus> {
    // The sound detail must be finished before the switch is read below, because working it out
    // may turn the switch on. Read earlier, a first check could report legacy-granted together
    // with not-determined.
    const [microphone, systemAudioDetail] = await Promise.all([this.#microphoneStatus(), this.#systemAudioDetail()])
    const screenRecording = isSystemAudioEnabled() ? 'granted' : 'not-determined'
    // The simulated answers come last so that they override; with {"microphone":"denied"} only
    // that field changes.
    return { screenRecording, screenCapture: 'granted', microphone, accessibility: 'unknown', systemAudioDetail, ...this.#simulated }
  }

  async arePermissionsGranted(required: readonly RequiredPermission[]): Promise<boolean> {
    const { microphone, screenRecording } = await this.checkNativePermissions()
    // Accessibility is fixed at granted here, whatever the check reports, so requiring it never
    // holds a feature back on this edition.
    const status = { microphone, screenRecording, accessibility: 'granted' }
    // An empty list of requirements counts as granted.
    return required.every((permission) => status[permission] === 'granted')
  }

  async getMicrophonePermissionStatus(): Promise<PermissionStatus> {
    return (await this.checkNativePermissions()).microphone
  }

  async getCurrentSystemAudioPermissionDetail(): Promise<SystemAudioPermissionDetail> {
    return (await this.checkNativePermissions()).systemAudioDetail
  }

  async requestMicrophonePermission(): Promise<boolean> {
    const status = await this.getMicrophonePermissionStatus()
    if (status === 'granted') return true
    log.info('Opening Windows microphone privacy settings (status=%s)', status)
    // Not awaited: the caller gets false at once, and has to check again later to learn whether
    // the user changed the setting.
    detach(this.#system.openSettings(WINDOWS_MICROPHONE_SETTINGS_URL), 'open the microphone settings')
    return false
  }

  async requestSystemAudioPermission(): Promise<boolean> {
    // Goes by the sound that really arrives, not by simulated answers. A failed try stores false,
    // which also switches off a capture that was on before.
    const isEnabled = await this.#system.testLoopback()
    setSystemAudioEnabled(isEnabled)
    log.info('System-audio capability request: %s', isEnabled ? 'enabled' : 'failed')
    return isEnabled
  }

  async resumeInterruptedMicrophoneRequest(): Promise<void> {}

  async requestScreenCapturePermission(): Promise<void> {}

  /**
   * There is nothing to ask for, so the answer is false, although arePermissionsGranted lets
   * accessibility pass.
   */
  requestAccessibilityPermission(): Promise<boolean> {
    return Promise.resolve(false)
  }

  async #microphoneStatus(): Promise<PermissionStatus> {
    return toPermissionStatus(await this.#system.microphoneAccess())
  }

  async #systemAudioDetail(): Promise<SystemAudioPermissionDetail> {
    if (!(await this.#system.hasLoopback())) return 'unavailable'
    // Where no consent is needed, the first check that finds a loopback switches it on. Only an
    // undecided switch is touched, so a stored false survives later checks.
    if (!this.#system.loopbackNeedsConsent && !isSystemAudioDecided()) setSystemAudioEnabled(true)
    return isSystemAudioEnabled() ? 'legacy-granted' : 'available-not-granted'
  }
}
