/*
 * Answers the page's calls about permissions, launch at login, notification switches and
 * appearance. Payloads come from the page untyped, so those that set something are checked or
 * filtered before they reach the modules that do the work. A changed switch takes the longest
 * path: it is saved, then told to the listeners in this process, then sent to the backend in the
 * background, while the page gets the full preferences back. What the sync itself changes does not
 * pass through these listeners.
 */
import { hostPlatform } from '#native/host/host-platform.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { NotificationPreferences } from '#shared/preferences/notification-preferences.ts'
import { answerMainWindow } from '../channels/page-calls.ts'
import { detach } from '../detach.ts'
import { permissions } from '../permissions/permissions.ts'
import { getMainWindow } from '../main-window/current-main-window.ts'
import { showMainWindow } from '../main-window/main-window.ts'
import { getAppearancePreferences, setAppearancePreferences } from './appearance.ts'
import { launchAtLogin } from './launch-at-login.ts'
import { DEFAULT_NOTIFICATION_PREFERENCES } from './notification-defaults.ts'
import { preferencesService } from './preferences-service.ts'
import { preferencesSync } from './preferences-sync.ts'

/**
 * A set, so a listener added twice is called once, and ending either subscription ends both.
 */
const switchListeners = new Set<(preferences: NotificationPreferences) => void>()

/** Tells of the switches whenever the page has set some. */
export function onNotificationPreferencesSet(listener: (preferences: NotificationPreferences) => void): () => void {
  switchListeners.add(listener)
  return () => switchListeners.delete(listener)
}

/** Lets the page see and ask for permissions, and read and change the user's preferences. The guide leads to a refused system audio. */
export function registerSettingsHandlers(presentSystemAudioGuide?: () => Promise<void>): void {
  registerPermissionHandlers(presentSystemAudioGuide)
  registerPreferenceHandlers()
}

function registerPermissionHandlers(presentSystemAudioGuide: (() => Promise<void>) | undefined): void {
  answerMainWindow(IPC_CHANNELS.SETTINGS_GET_PERMISSIONS_STATUS, () => permissions.checkNativePermissions())

  answerMainWindow(IPC_CHANNELS.PERMISSIONS_REQUEST_MICROPHONE, async () => {
    // Remembered before the wait, since the window may be closed or replaced while the user
    // decides. Only the window that asked is brought back to the front.
    const window = getMainWindow()
    const isGranted = await permissions.requestMicrophonePermission()
    // The system's own question has taken the focus from the window that asked.
    if (isGranted && hostPlatform() === 'darwin' && getMainWindow() === window) detach(showMainWindow(), 'show the main window')
    // The page gets the whole status read afresh, whether or not the microphone was granted.
    return permissions.checkNativePermissions()
  })

  answerMainWindow(IPC_CHANNELS.PERMISSIONS_REQUEST_SCREEN_RECORDING, async () => {
    await permissions.requestSystemAudioPermission(presentSystemAudioGuide)
    return permissions.checkNativePermissions()
  })

  // Unlike the two requests above, this one answers with its own result and not with the whole
  // status.
  answerMainWindow(IPC_CHANNELS.PERMISSIONS_REQUEST_SCREEN_CAPTURE, () => permissions.requestScreenCapturePermission())
}

function registerPreferenceHandlers(): void {
  answerMainWindow(IPC_CHANNELS.SETTINGS_GET_LAUNCH_AT_LOGIN, () => launchAtLogin.get())

  answerMainWindow(IPC_CHANNELS.SETTINGS_SET_LAUNCH_AT_LOGIN, (isEnabled) => {
    if (typeof isEnabled !== 'boolean') throw new TypeError('Expected boolean payload')
    return launchAtLogin.set(isEnabled)
  })

  answerMainWindow(IPC_CHANNELS.PREFERENCES_GET_NOTIFICATIONS, () => preferencesService.getNotificationPreferences())

  answerMainWindow(IPC_CHANNELS.PREFERENCES_SET_NOTIFICATIONS, (request) => {
    // The patch may hold a single switch, but the service answers with all of them merged, and
    // that is what the listeners and the page receive.
    const preferences = preferencesService.setNotificationPreferences(parseNotificationPreferencesPatch(request))
    for (const listener of switchListeners) listener(preferences)
    // Not awaited, so the page has its answer without waiting for the backend. With the sync off
    // nothing is sent. If the request fails, the switch stays marked and goes out with a later
    // run.
    detach(preferencesSync.push(), 'send the preferences')
    return preferences
  })

  answerMainWindow(IPC_CHANNELS.PREFERENCES_SET_SYNC_ENABLED, (isEnabled) => {
    // A wrong payload is answered with an error object here, whereas the other setters throw.
    if (typeof isEnabled !== 'boolean') return { success: false, error: 'Expected boolean payload' }
    // Success means that the request was accepted, not that the backend has answered.
    detach(preferencesSync.setEnabled(isEnabled), 'sync the preferences')
    return { success: true }
  })

  answerMainWindow(IPC_CHANNELS.PREFERENCES_GET_APPEARANCE, () => getAppearancePreferences())

  answerMainWindow(IPC_CHANNELS.PREFERENCES_SET_APPEARANCE, (patch) => {
    // The check for null is needed because `typeof null` is 'object' too.
    if (typeof patch !== 'object' || patch === null) throw new TypeError('Expected object payload')
    return setAppearancePreferences(patch)
  })
}

/** Keeps of a request what changes a switch; the rest is nobody's. */
function parseNotificationPreferencesPatch(request: unknown): Partial<NotificationPreferences> {
  // `Object` turns null or undefined into an empty object, so a missing payload becomes an empty
  // patch and does not throw.
  const values = Object(request) as Record<string, unknown>
  // Goes through the known switches and not through the request: { meetingDetection: false,
  // scheduledMeetings: 'yes', other: true } leaves { meetingDetection: false }.
  const keys = Object.keys(DEFAULT_NOTIFICATION_PREFERENCES).filter((key) => typeof values[key] === 'boolean')
  return Object.fromEntries(keys.map((key) => [key, values[key]]))
}
