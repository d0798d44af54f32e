import { join } from 'node:path'
import { release } from 'node:os'
import { hostPlatform } from '#native/host/host-platform.ts'
import { flushSettingsStores } from '#native/settings-store/settings-store.ts'
import { app, type CancelableEvent } from '#native/shell/app.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { hearMainWindow } from './core/channels/page-calls.ts'
import { detach } from './core/detach.ts'
import { initErrorReporting } from './core/errors/error-reporting.ts'
import { initMonitoring } from './core/errors/monitoring.ts'
import { outliveStrayFailures } from './core/errors/stray-failures.ts'
import { applyAppIdentity } from './core/identity/app-identity.ts'
import { logger } from './core/log/logger.ts'
import { flush, initMainLogFile } from './core/log/main-log.ts'
import { ignoreStandardStreamErrors } from './core/log/standard-streams.ts'
import { permissions } from './core/permissions/permissions.ts'
import { consumePrivacyPaneRelaunch, disarmPrivacyPaneRelaunch } from './core/permissions/privacy-pane-relaunch.ts'
import { applyAppearancePreferences } from './core/preferences/appearance.ts'
import { AUTH_EVENTS, authEvents } from './core/session/auth-events.ts'
import { nameUserInLog } from './core/session/stored-session.ts'
import { deepLinkFromArgv, openDeepLink, receiveDeepLinks } from './core/start-up/deep-links.ts'
import { ensureMainWindow, letMainPageSave, openFirstWindow, showMainWindow } from './core/start-up/main-window.ts'
import { servePageFiles } from './core/start-up/page-files.ts'
import { initializeServices } from './core/start-up/service-wiring.ts'
import { isCleanupCompleted, shutDownOnce } from './core/start-up/shutdown.ts'
import { markStartup } from './core/start-up/startup-timing.ts'
import { clearMeetingMediaRecordings, finalizeMeetingMediaCapture } from './media/meeting-media.ts'
import { meetingClosedNotifier } from './recording/notices.ts'
import { recordingService } from './recording/recording-service.ts'
import { disposeConnectionLifecycle, disposeHistoryImportSession, disposePhotonReadiness, stopLiveIngestWatcher } from './texts/imessage.ts'
import { menuBarService } from './windows/menu-bar-service.ts'
import { installAppMenu, installDockMenu, installJumpList, jumpListTaskFromArgv } from './windows/menus.ts'
import { notificationManager } from './windows/notification-manager.ts'
import { recordingNubService } from './windows/recording-nub-service.ts'
import { updateService } from './windows/update-service.ts'

/** What the app ends before it quits; all at once, in this order. */
const cleanupTasks = [
  letMainPageSave,
  finalizeMeetingMediaCapture,
  () => recordingService.cleanup(),
  () => notificationManager.cleanup(),
  () => meetingClosedNotifier.cleanup(),
  () => updateService.cleanup(),
  () => menuBarService.cleanup(),
  disposePhotonReadiness,
  disposeConnectionLifecycle,
  disposeHistoryImportSession,
  stopLiveIngestWatcher
]

function prepareForShutdown(): Promise<void> {
  return shutDownOnce(cleanupTasks, flush)
}

async function load(): Promise<void> {
  ignoreStandardStreamErrors()
  applyAppIdentity()
  initErrorReporting()
  markStartup('main_loaded')
  servePageFiles(join(app.getPath('resources'), 'pages'))
  authEvents.on(AUTH_EVENTS.LOGOUT, clearMeetingMediaRecordings)
  authEvents.on(AUTH_EVENTS.LOGIN_SUCCESS, clearMeetingMediaRecordings)
  receiveDeepLinks()
  app.on('problem', (message, error) => (error === undefined ? logger.warn(message) : logger.warn(`${message}:`, error)))

  const task = jumpListTaskFromArgv(process.argv)
  if (!(await app.requestSingleInstanceLock())) return app.exit(0)
  if (task === 'quit') return app.exit(0)
  initMainLogFile()
  logger.info(`Starting ${app.name} ${app.version} (Node ${process.versions.node}, ${process.platform} ${release()} ${process.arch})`)
  outliveStrayFailures()
  app.beforeExit(flushSettingsStores)
  app.quitOnSignals()
  app.on('second-instance', openedAgain)
  app.on('window-all-closed', () => hostPlatform() !== 'darwin' && app.quit())
  app.on('did-become-active', disarmPrivacyPaneRelaunch)
  app.on('before-quit', cleanUpBeforeQuit)
  await start()
}

async function start(): Promise<void> {
  markStartup('app_ready')
  nameUserInLog()
  applyAppearancePreferences()
  await initMonitoring()

  const stopHearing = hearMainWindow(IPC_CHANNELS.STARTUP_RENDERER_APP_READY, () => {
    markStartup('renderer_app_ready')
    stopHearing()
  })
  const window = openFirstWindow()

  installDockMenu(ensureMainWindow)
  installJumpList()
  recordingNubService.setMainWindowFactory(ensureMainWindow)
  menuBarService.init(ensureMainWindow)
  try {
    await initializeServices(window)
    updateService.init()
    installAppMenu(window)
  } catch (error) {
    logger.error('Failed to initialize services:', error)
  }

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
    app.relaunch()
  }
  event.preventDefault()
  detach(
    prepareForShutdown().then(() => app.quit()),
    'quit'
  )
}

await load()
