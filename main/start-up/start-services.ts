import type { AppWindow } from '#native/shell/app-window.ts'
import { clearMeetingMediaRecordings } from '../media/meeting-media.ts'
import { menuBarService } from '../windows/menu-bar-service.ts'
import { installAppMenu, installDockMenu, installJumpList } from '../windows/menus.ts'
import { updateService } from '../windows/update-service.ts'
import { AUTH_EVENTS, authEmitter } from '../core/session/auth-events.ts'
import { ensureMainWindow } from '../core/main-window/main-window.ts'
import { initializeServices } from './service-wiring.ts'

/** Brings up whatever works beside the main window, once that is opening. */
export async function startServices(window: AppWindow): Promise<void> {
  authEmitter.on(AUTH_EVENTS.LOGOUT, clearMeetingMediaRecordings)
  authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, clearMeetingMediaRecordings)
  installDockMenu(ensureMainWindow)
  installJumpList()
  menuBarService.init(ensureMainWindow)
  await initializeServices(window)
  updateService.init()
  installAppMenu(window)
}
