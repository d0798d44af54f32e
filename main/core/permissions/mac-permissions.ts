/*
 * Turns macOS's answers about the microphone, the screen, system audio and accessibility into the
 * app's statuses, and asks for what is missing. The request methods look at the current status
 * first and stop at a grant; otherwise they lead to a system question, a settings pane or both.
 * System audio takes the most work: the dedicated answer, the screen answer, a flag and the memory
 * of having asked are merged in one check, which status queries and requests share. That check
 * also corrects the flag, so even a query can change state.
 */
import type { PermissionsStatus, PermissionStatus, SystemAudioPermissionDetail } from '#shared/permissions/permissions-status.ts'
import {
  MAC_ACCESSIBILITY_SETTINGS_URL,
  MAC_MICROPHONE_SETTINGS_URL,
  MAC_SCREEN_CAPTURE_SETTINGS_URL,
  MAC_SYSTEM_AUDIO_SETTINGS_URL
} from '#shared/permissions/system-settings-urls.ts'
import { detach } from '../detach.ts'
import { logger } from '../log/logger.ts'
import { withinLimit } from '../within-limit.ts'
import { toPermissionStatus, type NativePermissions, type RequiredPermission } from './native-permissions.ts'
import { isMicrophoneRequestPending, isSystemAudioEnabled, setMicrophoneRequestPending, setSystemAudioEnabled } from './permission-flags.ts'
import { armPrivacyPaneRelaunch } from './privacy-pane-relaunch.ts'
import { resolveSystemAudioPermission, type SystemAudioPermission } from './resolve-system-audio.ts'

const SCREEN_CAPTURE_PROBE_TIMEOUT_MS = 5000

/**
 * None of these counts as a grant, so a failed query makes arePermissionsGranted say no for
 * whatever it covers.
 */
const QUERY_FAILED: PermissionsStatus = {
  screenRecording: 'unknown',
  screenCapture: 'unknown',
  microphone: 'unknown',
  accessibility: 'unknown',
  systemAudioDetail: 'unknown'
}

const log = logger.child({ service: 'Permissions' })

/** What macOS can be asked. Statuses come in its own words. */
export interface MacSystem {
  mediaAccess(kind: 'microphone' | 'screen'): Promise<string>
  /** Shows the system's own question and gives the user's answer. */
  askForMicrophone(): Promise<boolean>
  /** Looks at the screens, which puts the app on the list of those that may want to capture them. */
  probeScreens(): Promise<unknown>
  isAccessibilityTrusted(): boolean
  isSystemAudioAvailable(): boolean
  /**
   * May throw; the check then goes on with 'unknown'.
   */
  systemAudioAccess(): string
  askForSystemAudio(): Promise<boolean>
  openSettings(url: string): Promise<void>
}

/** The permissions of macOS: some are asked for by the system itself, others only the user can give, in the privacy settings. */
export class MacPermissions implements NativePermissions {
  readonly #system: MacSystem
  /**
   * Kept for this instance only. After a refusal the system may still give no clear answer, and
   * this is what tells a refusal from a question never asked.
   */
  #hasRequestedSystemAudio = false
  /**
   * The probe now running, shared by requests that overlap; undefined when there is none.
   */
  #screenProbe: Promise<void> | undefined

  constructor(system: MacSystem) {
    this.#system = system
  }

  /**
   * A failing system gives 'unknown' and not an error. The screen has a try of its own, so its
   * answer survives when a later query fails. It is asked a second time within the system-audio
   * check, and a failure there costs all the other statuses.
   */
  async checkNativePermissions(): Promise<PermissionsStatus> {
    let screenCapture: PermissionStatus = 'unknown'
    try {
      screenCapture = await this.#mediaAccess('screen')
    } catch (error) {
      log.warn('Unable to check screen-capture permission: %s', error)
    }
    try {
      const systemAudio = await this.#checkSystemAudioPermission()
      const microphone = await this.#mediaAccess('microphone')
      const accessibility = this.#system.isAccessibilityTrusted() ? 'granted' : 'denied'
      return { ...systemAudio, screenCapture, microphone, accessibility }
    } catch (error) {
      log.error('Failed to query permissions status:', error)
      return { ...QUERY_FAILED, screenCapture }
    }
  }

  /**
   * Anything but 'granted' counts as missing, 'unknown' included. An empty list is granted.
   */
  async arePermissionsGranted(required: readonly RequiredPermission[]): Promise<boolean> {
    const status = await this.checkNativePermissions()
    return required.every((permission) => status[permission] === 'granted')
  }

  /**
   * Unlike checkNativePermissions, this passes a failing query on to the caller.
   */
  getMicrophonePermissionStatus(): Promise<PermissionStatus> {
    return this.#mediaAccess('microphone')
  }

  async getCurrentSystemAudioPermissionDetail(): Promise<SystemAudioPermissionDetail> {
    try {
      return (await this.#checkSystemAudioPermission()).systemAudioDetail
    } catch (error) {
      log.error('Failed to query system-audio permission detail:', error)
      return 'unknown'
    }
  }

  async requestMicrophonePermission(): Promise<boolean> {
    const status = await this.#mediaAccess('microphone')
    if (status === 'granted') return true
    if (status === 'denied') {
      log.info('Microphone already denied, opening System Settings...')
      // Not awaited: the caller gets its answer at once, whether or not the pane opens.
      detach(this.#system.openSettings(MAC_MICROPHONE_SETTINGS_URL), 'open the microphone settings')
      return false
    }
    log.info('Requesting microphone permission...')
    // Set before the question appears and cleared however it ends. If the app quits in between,
    // the clearing never runs, and the flag tells the next run to ask again.
    setMicrophoneRequestPending(true)
    try {
      const isGranted = await this.#system.askForMicrophone()
      log.info('Microphone permission %s', isGranted ? 'granted' : 'denied')
      return isGranted
    } finally {
      setMicrophoneRequestPending(false)
    }
  }

  async resumeInterruptedMicrophoneRequest(): Promise<void> {
    if (!isMicrophoneRequestPending()) return
    // Cleared first: a user who quits during this question too does not want to be asked at every start.
    setMicrophoneRequestPending(false)
    // Once the status is anything else there is nothing to resume, and with the flag already
    // cleared no later start will try.
    if ((await this.#mediaAccess('microphone')) !== 'not-determined') return
    log.info('Resuming a microphone request interrupted by quit')
    const isGranted = await this.#system.askForMicrophone()
    log.info('Resumed microphone permission %s', isGranted ? 'granted' : 'denied')
  }

  /**
   * True only for a grant that is already there or given to the system's question. After the
   * settings it is false, even if the user allows it there; a later call finds that out.
   */
  async requestSystemAudioPermission(openSettings = () => this.#openSystemAudioSettings()): Promise<boolean> {
    const { screenRecording } = await this.#checkSystemAudioPermission()
    if (screenRecording === 'granted') {
      log.info('System-audio permission already granted')
      return true
    }
    if (screenRecording !== 'denied') {
      // Set before asking, so a check made while the question is open already knows of it. After a
      // refusal the next request resolves to 'denied' and skips the question.
      this.#hasRequestedSystemAudio = true
      const isGranted = await this.#system.askForSystemAudio()
      setSystemAudioEnabled(isGranted)
      log.info('System-audio permission request: granted=%s', isGranted)
      if (isGranted) return true
    }
    await openSettings()
    return false
  }

  async requestScreenCapturePermission(): Promise<void> {
    if ((await this.#mediaAccess('screen')) === 'granted') return
    // Two requests at once wait for the same probe. It is forgotten when it ends, so a later
    // request looks again, but one that outlasts the limit is still shared until then.
    this.#screenProbe ??= this.#probeScreens().finally(() => (this.#screenProbe = undefined))
    // The probe itself never fails; one that takes too long is left behind.
    await withinLimit(SCREEN_CAPTURE_PROBE_TIMEOUT_MS, this.#screenProbe).catch(() => undefined)
    log.info('Opening macOS screen-capture privacy settings')
    armPrivacyPaneRelaunch()
    await this.#system.openSettings(MAC_SCREEN_CAPTURE_SETTINGS_URL)
  }

  /**
   * The answer is false once the guide was shown, whatever the user did in it, because the trust
   * is not read again afterwards.
   */
  async requestAccessibilityPermission(presentGuide = () => this.#system.openSettings(MAC_ACCESSIBILITY_SETTINGS_URL)): Promise<boolean> {
    if (this.#system.isAccessibilityTrusted()) return true
    log.info('Requesting Accessibility access for speaker names')
    await presentGuide()
    return false
  }

  async #mediaAccess(kind: 'microphone' | 'screen'): Promise<PermissionStatus> {
    return toPermissionStatus(await this.#system.mediaAccess(kind))
  }

  async #checkSystemAudioPermission(): Promise<SystemAudioPermission> {
    let dedicated: PermissionStatus = 'unknown'
    try {
      // A failure here is no reason to give up: the screen permission or the flag can still
      // decide.
      dedicated = toPermissionStatus(this.#system.systemAudioAccess())
    } catch (error) {
      log.warn('Unable to check system-audio permission: %s', error)
    }
    // Only a clear answer changes the flag, and only when it differs. With 'unknown' a flag set in
    // an earlier run stays, and system audio still counts as granted. Both lines have to come
    // before the flag is read as wasVerified below.
    if (dedicated === 'granted' && !isSystemAudioEnabled()) setSystemAudioEnabled(true)
    if (dedicated === 'denied' && isSystemAudioEnabled()) setSystemAudioEnabled(false)
    const permission = resolveSystemAudioPermission({
      isAvailable: this.#system.isSystemAudioAvailable(),
      dedicated,
      legacy: await this.#mediaAccess('screen'),
      wasVerified: isSystemAudioEnabled(),
      wasRequested: this.#hasRequestedSystemAudio
    })
    log.debug('system audio — resolved detail=%s screenRecording=%s', permission.systemAudioDetail, permission.screenRecording)
    return permission
  }

  /**
   * Resolves without waiting for the pane, so the request that awaits it is not held up. A
   * function passed in by the caller is awaited to its end.
   */
  #openSystemAudioSettings(): Promise<void> {
    log.info('Opening macOS system-audio privacy settings')
    armPrivacyPaneRelaunch()
    detach(this.#system.openSettings(MAC_SYSTEM_AUDIO_SETTINGS_URL), 'open the system-audio settings')
    return Promise.resolve()
  }

  /**
   * Catches its own failure because several requests may hang on the one promise; an error would
   * otherwise reach them all.
   */
  async #probeScreens(): Promise<void> {
    try {
      await this.#system.probeScreens()
    } catch (error) {
      log.warn('Unable to probe screen-capture permission: %s', error)
    }
  }
}
