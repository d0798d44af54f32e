/*
 * Opens the System Settings pane for a permission, places a small panel over it and closes the
 * panel once the permission is granted. After present has loaded the panel, two intervals run: one
 * follows the settings window, the other asks for the permission. The panel is placed only after
 * its page has reported ready. Every way out goes through close, which stops both intervals and
 * forgets the window.
 */
import { hostPlatform } from '#native/host/host-platform.ts'
import type { AppWindow } from '#native/shell/app-window.ts'
import { fileDrag } from '#native/shell/file-drag.ts'
import type { FloatingWindow } from '#native/shell/floating-window.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { MAC_ACCESSIBILITY_SETTINGS_URL, MAC_SYSTEM_AUDIO_SETTINGS_URL } from '#shared/permissions/system-settings-urls.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { showMainWindow } from '../../core/main-window/main-window.ts'
import { macSystem, permissions } from '../../core/permissions/permissions.ts'
import { AuxiliaryWindowListeners } from '../auxiliary/auxiliary-window-listeners.ts'
import { createAuxiliaryWindow, isLiveWindow, keepAppInDock, loadAuxiliaryWindow } from '../auxiliary/auxiliary-window.ts'
import { calculateSystemAudioOverlayBounds, OVERLAY_HEIGHT, OVERLAY_WIDTH } from './overlay-bounds.ts'
import { getSystemSettingsWindowModule } from './system-settings-module.ts'

export type OverlayKind = 'system-audio' | 'accessibility'

const SETTINGS_URLS = { 'system-audio': MAC_SYSTEM_AUDIO_SETTINGS_URL, accessibility: MAC_ACCESSIBILITY_SETTINGS_URL }
const OVERLAY_TITLES = { 'system-audio': 'Kiroa system audio helper', accessibility: 'Kiroa Accessibility helper' }
const WINDOW_POLL_MS = 100
const PERMISSION_POLL_MS = 150
/**
 * Counted in window polls: 20 at 100 ms are about two seconds without a settings window.
 */
const SETTINGS_MISSING_LIMIT = 20
const ICON_SIZE = 48

const log = logger.child({ service: 'SystemAudioPermissionOverlay' })

/** On macOS, a panel over System Settings from which the user drags the app into the list of those that have a permission. */
export class SystemAudioPermissionOverlay {
  #window: FloatingWindow | undefined
  #kind: OverlayKind = 'system-audio'
  #mainWindow: AppWindow | undefined
  #windowPoll: NodeJS.Timeout | undefined
  #permissionPoll: NodeJS.Timeout | undefined
  #missingWindowPolls = 0
  /**
   * Until the page is ready, #updatePosition neither shows the panel nor counts a missing settings
   * window, so a slow page does not use up the limit.
   */
  #rendererReady = false
  #handlersRegistered = false

  registerIpc(): void {
    // A second registration would answer each message from the page twice.
    if (this.#handlersRegistered) return
    this.#handlersRegistered = true
    new AuxiliaryWindowListeners(() => this.#window)
      .on(IPC_CHANNELS.SYSTEM_AUDIO_OVERLAY_READY, () => {
        this.#rendererReady = true
        this.#sendAppIcon()
        this.#updatePosition()
      })
      .on(IPC_CHANNELS.SYSTEM_AUDIO_OVERLAY_DISMISS, () => this.close(false))
      .on(IPC_CHANNELS.SYSTEM_AUDIO_OVERLAY_START_DRAG, () => this.#startAppBundleDrag())
  }

  /** Opens the pane of the kind, and settles when the panel's page is loaded. */
  async present(mainWindow: AppWindow | undefined, kind: OverlayKind = 'system-audio'): Promise<void> {
    if (hostPlatform() !== 'darwin') return
    this.#mainWindow = mainWindow
    // Also done when the panel is already there, so asking again brings the user back to the right
    // pane.
    await macSystem.openSettings(SETTINGS_URLS[kind])
    const window = isLiveWindow(this.#window) && this.#kind === kind ? this.#window : await this.#open(kind)
    // The panel may have been dismissed or replaced while it loaded; its polls would run for ever.
    if (this.#window !== window) return
    // A reused panel already has running polls; they are replaced, not doubled.
    this.#startPolling()
    this.#updatePosition()
  }

  close(focusMain: boolean): void {
    // The field is cleared before the window is destroyed, so the 'closed' handler no longer
    // recognises the window and does not call close again.
    const window = this.#window
    this.#stopPolling()
    this.#window = undefined
    this.#rendererReady = false
    window?.destroy()
    if (focusMain && isLiveWindow(this.#mainWindow)) detach(showMainWindow(), 'show the main window')
  }

  async #open(kind: OverlayKind): Promise<FloatingWindow> {
    // Only one panel exists at a time, so the old one goes first, without bringing the main window
    // forward.
    this.close(false)
    this.#kind = kind
    this.#missingWindowPolls = 0
    // Only the size matters here; #updatePosition sets the real place once the settings window is
    // found.
    const bounds = { x: 0, y: 0, width: OVERLAY_WIDTH, height: OVERLAY_HEIGHT }
    const window = (this.#window = createAuxiliaryWindow('system-audio-overlay', bounds, OVERLAY_TITLES[kind]))
    // Covers a panel that ends by itself: polls and ready flag are reset as in any other close.
    window.once('closed', () => this.#window === window && this.close(false))
    await loadAuxiliaryWindow(window, 'system-audio-overlay', kind)
    keepAppInDock()
    return window
  }

  #startPolling(): void {
    this.#stopPolling()
    this.#windowPoll = setInterval(() => this.#updatePosition(), WINDOW_POLL_MS)
    // A check that rejects is left to detach and the interval runs on, so the next one comes 150
    // ms later.
    this.#permissionPoll = setInterval(() => detach(this.#closeWhenGranted(), 'check the permission'), PERMISSION_POLL_MS)
  }

  #stopPolling(): void {
    clearInterval(this.#windowPoll)
    clearInterval(this.#permissionPoll)
  }

  #updatePosition(): void {
    const window = this.#window
    // The window can be gone or its page unready when a poll fires, as polling starts
    // independently of the ready message.
    if (!this.#rendererReady || !isLiveWindow(window)) return
    const settings = getSystemSettingsWindowModule()?.getSystemSettingsWindowBounds()
    if (!settings) {
      // Only misses in a row count, since a found window sets the counter back to zero.
      if (++this.#missingWindowPolls >= SETTINGS_MISSING_LIMIT) this.close(false)
      return
    }
    this.#missingWindowPolls = 0
    // With another app in front the panel hides but the polls go on, so it returns when System
    // Settings is active again.
    if (!settings.isActive) return window.hide()
    window.setBounds(calculateSystemAudioOverlayBounds(settings))
    window.showInactive()
  }

  async #closeWhenGranted(): Promise<void> {
    // Remembered before the await: if a panel of the other kind has replaced this one by the time
    // the answer comes, that panel must not be closed by it.
    const kind = this.#kind
    const isGranted =
      kind === 'accessibility'
        ? macSystem.isAccessibilityTrusted()
        : (await permissions.checkNativePermissions()).screenRecording === 'granted'
    if (!isGranted || kind !== this.#kind) return
    log.info('%s permission granted; closing companion panel', kind)
    this.close(true)
  }

  #sendAppIcon(): void {
    const bundle = resolveCurrentAppBundlePath(process.execPath)
    if (!bundle) return
    try {
      // iconOf throws when there is no picture; the panel then goes on without the icon.
      sendToPage(this.#window, IPC_CHANNELS.SYSTEM_AUDIO_OVERLAY_APP_ICON, `data:image/png;base64,${iconOf(bundle)}`)
    } catch (error) {
      log.warn('Unable to load the current app bundle icon: %s', error)
    }
  }

  #startAppBundleDrag(): void {
    // The path comes from the running program, not from the page, which only asks for the drag to
    // start.
    const bundle = resolveCurrentAppBundlePath(process.execPath)
    if (!bundle) log.warn('Cannot start %s app drag outside a macOS app bundle: %s', this.#kind, process.execPath)
    else if (this.#window) fileDrag.start(this.#window.page, { path: bundle, icon: { png: Buffer.from(iconOf(bundle), 'base64') } })
  }
}

export const systemAudioPermissionOverlay = new SystemAudioPermissionOverlay()

/** Nothing for a program that does not run from an app bundle. */
export function resolveCurrentAppBundlePath(executablePath: string): string | undefined {
  // '/Applications/Sample.app/Contents/MacOS/Sample' gives '/Applications/Sample.app'. A path
  // without '/Contents/' gives undefined.
  const end = executablePath.indexOf('/Contents/')
  return end < 0 ? undefined : executablePath.slice(0, end)
}

/**
 * Returns the PNG as base64, which the data URL takes as it is and the drag decodes. A missing
 * module and an empty picture both end in the error.
 */
function iconOf(bundle: string): string {
  const png = getSystemSettingsWindowModule()?.getAppIconPng(bundle, ICON_SIZE)
  if (!png) throw new Error('The system has no picture of the app.')
  return png
}
