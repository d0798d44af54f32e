import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { UpdateClient } from '#native/updates/update-client.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { UpdateChannel, UpdateStatus } from '#shared/updates/update-status.ts'
import { buildSettings } from '../../core/build-settings.ts'
import { answerMainWindow } from '../../core/channels/page-calls.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { captureException } from '../../core/errors/error-reporting.ts'
import { BUILT_UPDATE_CHANNEL, resolveEffectiveUpdateChannel, resolveUpdaterFeedChannel } from '../../core/identity/update-channel.ts'
import { restartApp } from '../../core/lifecycle/relaunch.ts'
import { markShuttingDown } from '../../core/lifecycle/shutdown.ts'
import { logger } from '../../core/log/logger.ts'
import { namedSettings } from '../../core/storage.ts'
import { presentableMessage } from './sanitize-error.ts'

const LAUNCH_CHECK_DELAY_MS = 10_000
const CHECK_INTERVAL_MS = 60 * 60_000
const FOCUS_RECHECK_THROTTLE_MS = 60 * 60_000
const CHANNELS: readonly UpdateChannel[] = ['latest', 'canary', 'preview']

const log = logger.child({ service: 'UpdateService' })
const store = () => namedSettings('update-settings')

export type UpdateCheckOutcome =
  { kind: 'unsupported' } | { kind: 'ready' | 'available' | 'up-to-date'; version: string } | { kind: 'error'; message: string }

/** Keeps an installed app up to date, and its page informed. A run from sources and a preview build never update. */
export class AppUpdates {
  #client: UpdateClient | undefined
  #getMainWindow: () => AppWindow | undefined = () => undefined
  #prepareForInstall: (() => Promise<void>) | undefined
  #status: UpdateStatus = 'idle'
  #availableVersion: string | null = null
  #lastFocusCheck = 0
  #timers: NodeJS.Timeout[] = []
  #installRequested = false

  init(getMainWindow: () => AppWindow | undefined, prepareForUpdateInstall?: () => Promise<void>): void {
    this.#getMainWindow = getMainWindow
    this.#prepareForInstall = prepareForUpdateInstall
    this.#installRequested = false
    if (!this.#canInstallUpdates()) return log.info('Skipping updater initialization for a build that cannot install updates')
    const channel = this.getChannel()
    const feedChannel = resolveUpdaterFeedChannel(channel)
    this.#client = new UpdateClient({
      feedUrl: buildSettings.updateFeedUrl,
      publicKey: buildSettings.updatePublicKey,
      feedChannel,
      takesPrereleases: channel !== 'latest',
      version: app.version,
      folder: app.getPath('resources')
    })
    this.#follow(this.#client)
    app.beforeExit(() => this.#install())
    this.#scheduleChecks()
    log.info('UpdateService initialized', { feedChannel, version: app.version })
  }

  shouldShowUpdateCheck(): boolean {
    return app.isPackaged
  }

  /** The client tells the outcome through its events. */
  async checkForUpdates(): Promise<void> {
    await this.#client?.check().catch((error: unknown) => log.error('checkForUpdates failed', presentableMessage(error)))
  }

  async checkForUpdatesInteractive(): Promise<UpdateCheckOutcome> {
    if (!this.#client) return { kind: 'unsupported' }
    if (this.#status === 'ready') return { kind: 'ready', version: this.#availableVersion ?? app.version }
    if (this.#status === 'downloading') return { kind: 'available', version: this.#availableVersion ?? app.version }
    try {
      const version = await this.#client.check()
      return version ? { kind: 'available', version } : { kind: 'up-to-date', version: app.version }
    } catch (error) {
      const message = presentableMessage(error)
      log.error('Interactive checkForUpdates failed', message)
      return { kind: 'error', message }
    }
  }

  async quitAndInstall(): Promise<void> {
    if (this.#status !== 'ready') return log.warn(`quitAndInstall called but status is ${this.#status}`)
    if (this.#installRequested) return
    this.#installRequested = true
    log.info('Preparing app for update restart')
    markShuttingDown()
    try {
      await this.#prepareForInstall?.()
    } catch (error) {
      log.error('Pre-install cleanup failed; continuing with update restart', error)
    }
    log.info('App cleanup complete; handing off update restart')
    await this.#install()
    // Also when that failed: every service has ended, so the old version has to start anew.
    restartApp()
  }

  getStatus(): UpdateStatus {
    return this.#status
  }

  getAvailableVersion(): string | null {
    return this.#availableVersion
  }

  getChannel(): UpdateChannel {
    return resolveEffectiveUpdateChannel({
      builtChannel: BUILT_UPDATE_CHANNEL,
      storedChannel: CHANNELS.find((channel) => channel === store().get('updateChannel')) ?? BUILT_UPDATE_CHANNEL,
      overridden: store().get('updateChannelOverridden') === true
    })
  }

  /** Holds from the next start. */
  setChannel(channel: UpdateChannel): void {
    if (BUILT_UPDATE_CHANNEL === 'preview') return log.warn('Ignoring update-channel switch on a preview build')
    store().set('updateChannel', channel)
    store().set('updateChannelOverridden', true)
  }

  cleanup(): void {
    for (const timer of this.#timers.splice(0)) clearTimeout(timer)
    app.off('window-focus', this.#checkOnFocus)
  }

  #canInstallUpdates(): boolean {
    return this.shouldShowUpdateCheck() && BUILT_UPDATE_CHANNEL !== 'preview'
  }

  #follow(client: UpdateClient): void {
    client.on('checking', () => {
      this.#turnTo('checking')
      sendToPage(this.#getMainWindow(), IPC_CHANNELS.UPDATE_CHECKING)
    })
    client.on('available', (update) => {
      this.#turnTo('downloading', update.version)
      sendToPage(this.#getMainWindow(), IPC_CHANNELS.UPDATE_AVAILABLE, update)
    })
    client.on('not-available', () => {
      this.#turnTo('idle')
      sendToPage(this.#getMainWindow(), IPC_CHANNELS.UPDATE_NOT_AVAILABLE)
    })
    client.on('progress', (progress) => sendToPage(this.#getMainWindow(), IPC_CHANNELS.UPDATE_DOWNLOAD_PROGRESS, progress))
    client.on('downloaded', (update) => {
      this.#status = 'ready'
      this.#availableVersion = update.version
      log.info('Update downloaded', update)
      sendToPage(this.#getMainWindow(), IPC_CHANNELS.UPDATE_DOWNLOADED, update)
    })
    client.on('error', (error) => this.#fail(error))
  }

  /** What is downloaded can be installed, whatever becomes of a later check. */
  #turnTo(status: UpdateStatus, version = this.#availableVersion): void {
    if (this.#status === 'ready') return
    this.#status = status
    this.#availableVersion = version
  }

  #fail(error: unknown): void {
    const message = presentableMessage(error)
    this.#turnTo('idle')
    captureException(new Error(message), { tags: { component: 'update-client' } })
    log.error('Update error:', message)
    sendToPage(this.#getMainWindow(), IPC_CHANNELS.UPDATE_ERROR, { message })
  }

  async #install(): Promise<void> {
    await this.#client?.install().catch((error: unknown) => this.#fail(error))
  }

  #scheduleChecks(): void {
    const check = (): void => void this.checkForUpdates()
    this.#timers = [setTimeout(check, LAUNCH_CHECK_DELAY_MS), setInterval(check, CHECK_INTERVAL_MS)]
    app.on('window-focus', this.#checkOnFocus)
  }

  readonly #checkOnFocus = (): void => {
    if (Date.now() - this.#lastFocusCheck <= FOCUS_RECHECK_THROTTLE_MS) return
    this.#lastFocusCheck = Date.now()
    void this.checkForUpdates()
  }
}

export const UpdateService = new AppUpdates()

export function registerUpdateHandlers(): void {
  answerMainWindow(IPC_CHANNELS.UPDATE_CHECK, () => UpdateService.checkForUpdates())
  answerMainWindow(IPC_CHANNELS.UPDATE_INSTALL, () => UpdateService.quitAndInstall())
  answerMainWindow(IPC_CHANNELS.UPDATE_GET_STATUS, () => UpdateService.getStatus())
  answerMainWindow(IPC_CHANNELS.UPDATE_GET_AVAILABLE_VERSION, () => UpdateService.getAvailableVersion())
  answerMainWindow(IPC_CHANNELS.UPDATE_GET_CHANNEL, () => UpdateService.getChannel())
}
