import { hostPlatform } from '#native/host/host-platform.ts'
import { dock } from '#native/shell/dock.ts'
import { SEPARATOR, type MenuItem } from '#native/shell/menus/menu-item.ts'
import { restartApp } from '../../core/lifecycle/relaunch.ts'
import { PRODUCT_NAME } from '../product-name.ts'
import { checkForUpdates, openSettings, startTranscription } from './menu-actions.ts'

export function buildDockMenuTemplate(
  actions: Record<'newMeeting' | 'openSettings' | 'checkForUpdates' | 'restart', () => void>
): MenuItem[] {
  return [
    { label: 'New meeting', click: actions.newMeeting },
    { label: 'Settings', click: actions.openSettings },
    SEPARATOR,
    { label: 'Check for updates…', click: actions.checkForUpdates },
    { label: `Restart ${PRODUCT_NAME}`, click: actions.restart }
  ]
}

export function installDockMenu(): void {
  if (hostPlatform() !== 'darwin') return
  dock.menu = buildDockMenuTemplate({ newMeeting: startTranscription, openSettings, checkForUpdates, restart: restartApp })
}
