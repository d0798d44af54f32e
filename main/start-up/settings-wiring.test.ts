/*
 * Drives the settings channels as the main window's page would, and checks what they answer, what
 * they keep and which running services they move. The module's top level does the wiring once: a
 * temporary user-data folder, a stand-alone page object, the handlers, and the listener that
 * passes notification preferences on. Stored settings carry over from one call to the next, and
 * the later expectations in a test count on that; only the spies are undone after each test.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import type { Page } from '#native/shell/page.ts'
import { theme } from '#native/shell/theme.ts'
import { notificationManager } from '../windows/notices/notification-manager.ts'
import { menuBarService } from '../windows/tray/menu-bar-service.ts'
import { setCurrentMainWindow } from '../core/main-window/current-main-window.ts'
import { DEFAULT_NOTIFICATION_PREFERENCES } from '../core/preferences/notification-defaults.ts'
import { onNotificationPreferencesSet, registerSettingsHandlers } from '../core/preferences/settings-handlers.ts'
import { applyNotificationPreferences } from './apply-notification-preferences.ts'

// Comes before the handlers are registered, so that the run keeps its settings in a fresh folder
// and not in the user's own.
app.setPath('userData', mkdtempSync(join(tmpdir(), 'settings-handlers-')))
/**
 * The same object is the main window's page and the sender in `call`, so a handler that compares
 * the two finds them equal.
 */
const page = {} as Page
setCurrentMainWindow({ page } as AppWindow)
registerSettingsHandlers()
onNotificationPreferencesSet(applyNotificationPreferences)
const call = (channel: string, payload?: unknown) => pageChannels.invoke({ page }, channel, [payload])

afterEach(() => void vi.restoreAllMocks())

it('changes the switches that a request names rightly, and lets the running services follow', async () => {
  const dismiss = vi.spyOn(notificationManager, 'dismissByEntityId')
  const setVisible = vi.spyOn(menuBarService, 'setVisible')
  const changed = { ...DEFAULT_NOTIFICATION_PREFERENCES, menuBarVisible: false }
  // A value of the wrong type and an unknown key are passed over one by one, without spoiling the
  // rest: 'no' leaves meetingDetection at its default, `extra` is dropped, and menuBarVisible
  // still turns false.
  expect(await call('preferences:set-notifications', { meetingDetection: 'no', menuBarVisible: false, extra: true })).toEqual(changed)
  expect(setVisible).toHaveBeenLastCalledWith(false)
  expect(dismiss).not.toHaveBeenCalled()
  await call('preferences:set-notifications', { meetingDetection: false })
  expect(dismiss).toHaveBeenCalledWith('active-meeting-app')
  // A payload that is no object changes nothing and is answered with the current state, which
  // holds the changes of both calls before it.
  expect(await call('preferences:set-notifications', 'all')).toEqual({ ...changed, meetingDetection: false })
  expect(await call('preferences:get-notifications')).toEqual({ ...changed, meetingDetection: false })
})

it('keeps and applies the appearance, as far as it is known', async () => {
  expect(await call('preferences:set-appearance', { theme: 'dark', appIcon: 'violet' })).toEqual({ theme: 'dark', appIcon: 'violet' })
  expect(theme.source).toBe('dark')
  // Each field is judged alone: 'sepia' leaves the theme dark, while 'cream' in the same request
  // is taken.
  expect(await call('preferences:set-appearance', { theme: 'sepia', appIcon: 'cream' })).toEqual({ theme: 'dark', appIcon: 'cream' })
  expect(await call('preferences:get-appearance')).toEqual({ theme: 'dark', appIcon: 'cream' })
  await expect(call('preferences:set-appearance', 'dark')).rejects.toThrow(TypeError)
})

it('takes nothing but yes or no for a switch', async () => {
  // The two switches refuse differently. Sync answers with a failure value, while launch at login
  // rejects, so their callers need different error handling.
  expect(await call('preferences:set-sync-enabled', 'yes')).toEqual({ success: false, error: 'Expected boolean payload' })
  expect(await call('preferences:set-sync-enabled', true)).toEqual({ success: true })
  await expect(call('settings:set-launch-at-login', 'true')).rejects.toThrow('Expected boolean payload')
  expect(await call('settings:set-launch-at-login', true)).toEqual({ supported: false, enabled: false, requiresApproval: false })
})
