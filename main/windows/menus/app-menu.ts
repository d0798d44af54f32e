import { hostPlatform } from '#native/host/host-platform.ts'
import { focusedWindow, type AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { applicationMenu } from '#native/shell/menus/application-menu.ts'
import { SEPARATOR, type MenuItem, type MenuRole } from '#native/shell/menus/menu-item.ts'
import { detach } from '../../core/detach.ts'
import { IS_SOURCE_MODE } from '../../core/identity/app-identity.ts'
import { BUILT_UPDATE_CHANNEL } from '../../core/identity/update-channel.ts'
import { logger } from '../../core/log/logger.ts'
import { RENDERER_URL_SWITCH } from '../../core/main-window/development-page.ts'
import { namedSettings } from '../../core/storage.ts'
import { createMeetingDetectionNotification } from '../notices/meeting-detected-notice.ts'
import { notificationManager } from '../notices/notification-manager.ts'
import { setChannelWithPrompt } from '../updates/channel-prompt.ts'
import { checkForUpdatesInteractively } from '../updates/interactive-check.ts'
import { UpdateService } from '../updates/update-service.ts'
import { openSettings } from './menu-actions.ts'
import { reloadFocusedWindow } from './reload-window.ts'

const log = logger.child({ service: 'AppMenu' })

const devStore = () => namedSettings('dev-settings')
const isDevMode = (): boolean => devStore().get('devMode') === true
const keys = (rest: string): string => `${hostPlatform() === 'darwin' ? 'Command' : 'Control'}+${rest}`

export function installAppMenu(window: AppWindow): void {
  applicationMenu.set(buildAppMenu(window))
}

export function buildAppMenu(window: AppWindow): MenuItem[] {
  const target = (): AppWindow => focusedWindow() ?? window
  const settings: MenuItem = { label: 'Settings', accelerator: keys(','), click: openSettings }
  const updates: MenuItem[] = UpdateService.shouldShowUpdateCheck()
    ? [{ label: 'Check for updates…', click: () => checkForUpdatesInteractively(target()) }]
    : []
  const menus =
    hostPlatform() === 'darwin'
      ? [
          menu(app.name, ['about'], updates, [settings], ['services'], ['hide', 'hideOthers', 'unhide'], ['quit']),
          menu('File', ['close']),
          menu('Edit', ['undo', 'redo'], ['cut', 'copy', 'paste', 'pasteAndMatchStyle', 'delete', 'selectAll']),
          viewMenu(),
          menu('Window', ['minimize', 'zoom'], ['front'], ['windowList'])
        ]
      : [
          menu('File', [settings], ['quit']),
          menu('Edit', ['undo', 'redo'], ['cut', 'copy', 'paste', 'delete'], ['selectAll']),
          viewMenu(),
          menu('Window', ['minimize', 'zoom', 'close']),
          menu('Help', ['about'], updates)
        ]
  return [
    ...menus,
    debugMenu(target),
    { label: 'Toggle developer mode', accelerator: keys('Shift+Alt+D'), isVisible: false, click: () => toggleDevMode(target()) }
  ]
}

/** A line parts the groups that have something in them. */
function menu(label: string, ...groups: (MenuItem | MenuRole)[][]): MenuItem {
  const entries = groups.flatMap((group) => (group.length > 0 ? [SEPARATOR, ...group] : [])).slice(1)
  return { label, submenu: entries.map((entry) => (typeof entry === 'string' ? { role: entry } : entry)) }
}

function viewMenu(): MenuItem {
  const isDevelopmentRun = IS_SOURCE_MODE && process.argv.some((argument) => argument.startsWith(RENDERER_URL_SWITCH))
  const reload = (ignoreCache: boolean) => () => detach(reloadFocusedWindow({ ignoreCache }), 'reload the window')
  return menu(
    'View',
    isDevelopmentRun ? [{ label: 'Show meeting detection prompt', click: showMeetingDetectionPreview }] : [],
    [
      { label: 'Reload', accelerator: keys('R'), click: reload(false) },
      { label: 'Force Reload', accelerator: keys('Shift+R'), click: reload(true) },
      'toggleDeveloperTools'
    ],
    ['resetZoom', 'zoomIn', 'zoomOut'],
    ['toggleFullScreen']
  )
}

function debugMenu(target: () => AppWindow): MenuItem {
  if (BUILT_UPDATE_CHANNEL === 'preview') return { ...menu('Debug'), isVisible: false }
  const choice = (label: string, channel: 'latest' | 'canary'): MenuItem => ({
    type: 'radio',
    label,
    isChecked: UpdateService.getChannel() === channel,
    click: () => detach(setChannelWithPrompt(channel, target()), 'switch the update channel')
  })
  const channels = menu('Update channel', [choice('Latest (stable)', 'latest'), choice('Canary', 'canary')])
  return { ...menu('Debug', [channels]), isVisible: isDevMode() }
}

function toggleDevMode(window: AppWindow): void {
  const devMode = !isDevMode()
  devStore().set('devMode', devMode)
  log.info('Developer mode toggled', { devMode })
  installAppMenu(window)
}

function showMeetingDetectionPreview(): void {
  const id = `meeting-detection-preview-${Date.now()}`
  notificationManager.notify(createMeetingDetectionNotification({ title: 'Huddle detected', provider: 'Slack' }, { id }))
}
