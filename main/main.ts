import { join } from 'node:path'
import { hostPlatform } from '#native/host/host-platform.ts'
import { flushSettingsStores } from '#native/settings-store/settings-store.ts'
import { app, type CancelableEvent } from '#native/shell/app.ts'
import { openFixedWindow } from '#native/shell/dialog-window.ts'
import { showMessageBox } from '#native/shell/message-box.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { hearMainWindow } from './core/channels/page-calls.ts'
import { detach } from './core/detach.ts'
import { initErrorReporting } from './core/errors/error-reporting.ts'
import { initMonitoring } from './core/errors/monitoring.ts'
import { outliveStrayFailures } from './core/errors/stray-failures.ts'
import { applyAppIdentity } from './core/identity/app-identity.ts'
import type { InstallDialogs } from './core/install-location/install-dialogs.ts'
import { announceInstallFromDiskImage, moveToApplicationsIfLaunchedFromDiskImage } from './core/install-location/install-location.ts'
import { logger } from './core/log/logger.ts'
import { flush, initMainLogFile } from './core/log/main-log.ts'
import { ignoreStandardStreamErrors } from './core/log/standard-streams.ts'
import { consumePrivacyPaneRelaunch, disarmPrivacyPaneRelaunch } from './core/permissions/privacy-pane-relaunch.ts'
import { applyAppearancePreferences } from './core/preferences/appearance.ts'
import { nameUserInLog } from './core/session/stored-session.ts'
import { deepLinkFromArgv, openDeepLink, receiveDeepLinks } from './start-up/deep-links.ts'
import { openFirstWindow, showMainWindow } from './core/main-window/main-window.ts'
import { servePageFiles } from './core/main-window/page-files.ts'
import { relaunchAfterQuit } from './core/lifecycle/relaunch.ts'
import { isCleanupCompleted, shutDownOnce } from './core/lifecycle/shutdown.ts'
import { markStartup } from './core/lifecycle/startup-timing.ts'
import { explainWindowFailure } from './core/main-window/window-failure.ts'
import { jumpListTaskFromArgv } from './windows/menus/jump-list.ts'

const installDialogs: InstallDialogs = { showMessageBox, openFixedWindow }

function prepareForShutdown(): Promise<void> {
  return shutDownOnce(async () => (await import('./start-up/cleanup-tasks.ts')).cleanupTasks, flush)
}

async function load(): Promise<void> {
  ignoreStandardStreamErrors()
  if (!(await claimUserData().catch(explainWindowFailure))) return
  initMainLogFile()
  logger.info(`Starting ${app.name} ${app.version} (Node ${process.versions.node}, ${process.platform} ${process.arch})`)
  outliveStrayFailures()
  app.beforeExit(flushSettingsStores)
  app.quitOnSignals()
  app.on('second-instance', openedAgain)
  app.on('window-all-closed', () => hostPlatform() !== 'darwin' && app.quit())
  app.on('did-become-active', disarmPrivacyPaneRelaunch)
  app.on('before-quit', cleanUpBeforeQuit)
  await start()
}

/** Makes this process the app; answers false when it has only a message for the running one, and ends. */
async function claimUserData(): Promise<boolean> {
  applyAppIdentity()
  initErrorReporting()
  markStartup('main_loaded')
  receiveDeepLinks()
  app.on('problem', (message, error) => (error === undefined ? logger.warn(message) : logger.warn(`${message}:`, error)))
  const gotTheLock = await app.requestSingleInstanceLock()
  if (gotTheLock && jumpListTaskFromArgv(process.argv) !== 'quit') return true
  app.exit(0)
  return false
}

async function start(): Promise<void> {
  markStartup('app_ready')
  nameUserInLog()
  applyAppearancePreferences()
  await initMonitoring()
  if (await moveToApplicationsIfLaunchedFromDiskImage(installDialogs)) return

  const stopHearing = hearMainWindow(IPC_CHANNELS.STARTUP_RENDERER_APP_READY, () => {
    markStartup('renderer_app_ready')
    stopHearing()
  })
  // Most of the code is in the services. It loads while the browser starts, and the page waits for it.
  const services = import('./start-up/start-services.ts')
  servePageFiles(join(app.getPath('resources'), 'pages'), services)
  const window = openFirstWindow()
  announceInstallFromDiskImage(window, installDialogs)

  // The services start programs of their own, which would hold up the browser's start.
  await window.whenOpen()
  try {
    await (await services).startServices(window, prepareForShutdown)
  } catch (error) {
    logger.error('Failed to initialize services:', error)
  }

  const { permissions } = await import('./core/permissions/permissions.ts')
  detach(permissions.resumeInterruptedMicrophoneRequest(), 'resume interrupted microphone request')
  const link = deepLinkFromArgv(process.argv)
  if (link) {
    logger.info('Handling cold-start deep link from argv')
    openDeepLink(link)
  }
  app.on('activate', () => detach(showMainWindow(), 'show the main window'))
}

function openedAgain(argv: string[]): void {
  if (jumpListTaskFromArgv(argv) === 'quit') return app.quit()
  const link = deepLinkFromArgv(argv)
  if (link) openDeepLink(link)
  detach(showMainWindow(), 'show the main window')
}

/** The first request to quit is held back until every service has ended; the next one goes through. */
function cleanUpBeforeQuit(event: CancelableEvent): void {
  if (isCleanupCompleted()) return
  if (consumePrivacyPaneRelaunch()) {
    logger.info('Relaunching after macOS privacy settings visit')
    relaunchAfterQuit()
  }
  event.preventDefault()
  detach(
    prepareForShutdown().then(() => app.quit()),
    'quit'
  )
}

await load()
