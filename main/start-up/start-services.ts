import { prepareMicrophone } from '#native/audio/microphone.ts'
import type { AppWindow } from '#native/shell/app-window.ts'
import { clearMeetingMediaRecordings } from '../media/meeting-media.ts'
import { menuBarService } from '../windows/tray/menu-bar-service.ts'
import { installAppMenu } from '../windows/menus/app-menu.ts'
import { installDockMenu } from '../windows/menus/dock-menu.ts'
import { installJumpList } from '../windows/menus/jump-list.ts'
import { UpdateService } from '../windows/updates/update-service.ts'
import { AUTH_EVENTS, authEmitter } from '../core/session/auth-events.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import { initializeServices } from './service-wiring.ts'

/** Brings up whatever works beside the main window, once that is opening. */
export async function startServices(window: AppWindow, prepareForShutdown: () => Promise<void>): Promise<void> {
  // It keeps a core busy for a moment, and nobody presses a button to record before there is one.
  window.once('ready-to-show', prepareMicrophone)
  authEmitter.on(AUTH_EVENTS.LOGOUT, clearMeetingMediaRecordings)
  authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, clearMeetingMediaRecordings)
  installDockMenu()
  installJumpList()
  menuBarService.init()
  await initializeServices(window)
  UpdateService.init(getMainWindow, prepareForShutdown)
  installAppMenu(window)
}
