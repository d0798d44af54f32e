/*
 * Wires the app's services together at start-up. initializeServices first registers the handlers
 * for the page's calls, then gives the services their window, starts the notification adapters and
 * the syncs, and last listens for sign-in and sign-out. From then on events drive the rest: a new
 * main window runs updateServiceReferences, synced preferences go to the services and the page, a
 * sign-in restarts the adapters, and a sign-out stops them and resets what belonged to the user.
 */
import { pageChannels } from '#native/shell/page-channels.ts'
import type { AppWindow } from '#native/shell/app-window.ts'
import { power } from '#native/shell/power.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { setTranscriptPositionProbe } from '../media/capture/video-intake.ts'
import { registerMeetingMediaPocHandlers } from '../media/meeting-media.ts'
import { listMeetingMediaSourcesForPicker } from '../media/sources/source-items.ts'
import { registerMeetingVideoUploadHandlers } from '../media/upload/upload-handlers.ts'
import { registerChatNotificationHandlers } from '../windows/notices/chat-notification-handlers.ts'
import { expiredSignInNotice } from '../windows/notices/expired-sign-in-notice.ts'
import { registerNotificationHandlers } from '../windows/notices/meeting-closed-notifier.ts'
import { registerNotificationAdapters } from '../windows/notices/notification-adapters.ts'
import { resetEchoCancellationForSession } from '../recording/echo-cancellation-wishes.ts'
import { registerRecordingHandlers } from '../recording/recording-handlers.ts'
import { recordingService } from '../recording/recording-service.ts'
import { forgetFlags } from '../recording/remembered-flags.ts'
import { speakerIdentification } from '../speakers/speaker-identification.ts'
import { registerSpeakerIdentificationHandlers, wireSpeakerIdentification } from './speakers/speaker-wiring.ts'
import { registerImessageHandlers } from '../texts/channels/imessage-handlers.ts'
import { startTextSync } from '../texts/start-text-sync.ts'
import { menuBarService, registerMenuBarHandlers } from '../windows/tray/menu-bar-service.ts'
import { notificationManager } from '../windows/notices/notification-manager.ts'
import { recordingNubService } from '../windows/nub/recording-nub-service.ts'
import { systemAudioPermissionOverlay } from '../windows/permission-overlay/system-audio-permission-overlay.ts'
import { registerUpdateHandlers } from '../windows/updates/update-service.ts'
import { answerMainWindow } from '../core/channels/page-calls.ts'
import { sendToPage } from '../core/channels/send-to-page.ts'
import { detach } from '../core/detach.ts'
import { installIpcErrorReporting } from '../core/errors/handler-errors.ts'
import { logger } from '../core/log/logger.ts'
import { registerNoteDraftHandlers } from '../core/note-drafts/note-draft-handlers.ts'
import { permissions } from '../core/permissions/permissions.ts'
import { preferencesSync } from '../core/preferences/preferences-sync.ts'
import { onNotificationPreferencesSet, registerSettingsHandlers } from '../core/preferences/settings-handlers.ts'
import { AUTH_EVENTS, authEmitter } from '../core/session/auth-events.ts'
import { registerAuthHandlers } from '../core/session/auth-handlers.ts'
import { endBeforeSignOut } from '../core/session/sign-out.ts'
import { registerShellHandlers } from '../core/shell/shell-handlers.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import { letMainPageSave, setWindowInitializer } from '../core/main-window/main-window.ts'
import { applyNotificationPreferences } from './apply-notification-preferences.ts'

/** Joins every service to the main window, to signing in and out, and to what goes on in the system. The order matters. */
export async function initializeServices(window: AppWindow): Promise<void> {
  // Awaited before anything else is wired. If a registration fails, the promise rejects and none
  // of the steps below run.
  await registerAllIpcHandlers()
  // The initializer is for windows that come later; the one at hand is passed directly on the next
  // line.
  setWindowInitializer(updateServiceReferences)
  updateServiceReferences(window)
  // A start that arrives with isOver set is not broadcast, as the notices would otherwise be told
  // of a recording that no longer runs.
  recordingService.on('recording:started', ({ isOver }) => !isOver && notificationManager.broadcastRecordingState(true))
  recordingService.on('recording:ended', () => notificationManager.broadcastRecordingState(false))
  // A recording that stops by itself has an event of its own, and it has to set the state back
  // just as an ordinary end does.
  recordingService.on('recording:auto-stopped', () => notificationManager.broadcastRecordingState(false))
  registerNotificationAdapters()
  notificationManager.startAll()
  wireSpeakerIdentification()
  startTextSync()
  wirePreferencesSync()
  endBeforeSignOut('let the page save its notes', letMainPageSave)
  // Listened for after the first startAll, so a sign-in finds adapters to restart.
  authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, restartForNewUser)
  authEmitter.on(AUTH_EVENTS.LOGOUT, forgetUser)
  logger.info('All services initialized')
}

/** Each group answers its own channels; the wrapper that reports their errors has to come first. */
async function registerAllIpcHandlers(): Promise<void> {
  installIpcErrorReporting(pageChannels)
  // Without a main window the answer is false and not undefined.
  answerMainWindow(IPC_CHANNELS.WINDOW_IS_FULLSCREEN, () => getMainWindow()?.isFullScreen ?? false)
  registerAuthHandlers()
  registerShellHandlers()
  systemAudioPermissionOverlay.registerIpc()
  // The window is looked up when the overlay is asked for, since another may have taken its place
  // by then.
  registerSettingsHandlers(() => systemAudioPermissionOverlay.present(getMainWindow(), 'system-audio'))
  onNotificationPreferencesSet(applyNotificationPreferences)
  registerMeetingMediaPocHandlers()
  recordingNubService.setCaptureSourceProvider({
    list: listMeetingMediaSourcesForPicker,
    requestPermission: () => permissions.requestScreenCapturePermission()
  })
  registerMeetingVideoUploadHandlers()
  registerImessageHandlers()
  registerUpdateHandlers()
  registerNotificationHandlers()
  registerChatNotificationHandlers()
  registerNoteDraftHandlers()
  registerMenuBarHandlers()
  registerSpeakerIdentificationHandlers()
  // The one registration that is awaited, so the log line below it holds for the whole list.
  await registerRecordingHandlers()
  logger.info('All IPC handlers registered')
}

/** Every main window, the first and each one that takes its place, is made known to the services that speak to it. */
function updateServiceReferences(window: AppWindow): void {
  notificationManager.setMainWindow(window)
  // A function and not a value, so the manager reads the state at the moment it needs it.
  notificationManager.setRecordingStateGetter(() => recordingService.getState().isRecording)
  notificationManager.setRecordingExtender(() => recordingService.extendRecording())
  recordingService.setMainWindow(window)
  setTranscriptPositionProbe((meetingId) => recordingService.transcriptPositionMsForMeeting(meetingId))
  // The listener belongs to this window, so each new one needs its own. detach lets the focus
  // event go on without waiting for the pull.
  window.on('focus', () => detach(preferencesSync.pullIfStale(), 'refresh the preferences'))
  // Lets go of the closed window; the manager has none until the next is initialized.
  window.once('closed', () => notificationManager.setMainWindow(undefined))
}

/** What another device has changed takes effect in the running services and in the page. */
function wirePreferencesSync(): void {
  preferencesSync.setPreferencesSyncChangeHandler((preferences) => {
    // The same function serves changes made in the settings, so a switch acts alike wherever it
    // was set. The services are told before the page.
    applyNotificationPreferences(preferences)
    sendToPage(getMainWindow(), IPC_CHANNELS.PREFERENCES_NOTIFICATIONS_CHANGED, preferences)
  })
  // Registered on the system's power events and not on a window, so once is enough however many
  // windows follow.
  power.on('resume', () => detach(preferencesSync.pullNow(), 'refresh the preferences'))
}

/**
 * The adapters have been running since start-up, whoever was signed in. Stopping and starting them
 * makes them begin anew for this user.
 */
function restartForNewUser(): void {
  logger.info('auth:login_success — restarting all adapters')
  menuBarService.clear()
  notificationManager.stopAll()
  notificationManager.startAll()
}

/**
 * Runs for a chosen sign-out as well as an expired one; hasExpired decides whether the user is
 * given a notice about it.
 */
function forgetUser(hasExpired: boolean): void {
  logger.info('auth:logout — stopping all adapters')
  menuBarService.clear()
  // After an expiry, the page and each of its requests announce a sign-out once more.
  if (notificationManager.isRunning) {
    // The adapters are stopped before the notices are dismissed, so that they don't put up new
    // ones in between.
    notificationManager.stopAll()
    notificationManager.dismissAll()
  }
  // Has to come after dismissAll, which would otherwise take this notice down with the rest.
  if (hasExpired) notificationManager.notify(expiredSignInNotice(recordingService.recordings.heard !== undefined))
  resetEchoCancellationForSession()
  // Switches naming off for recordings to come. One whose speakers are being named goes on with
  // the config it began with.
  speakerIdentification.resetConfigForSession()
  forgetFlags()
  preferencesSync.resetForSession()
}
