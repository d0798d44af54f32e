import { hostPlatform } from '#native/host/host-platform.ts'
import { app } from '#native/shell/app.ts'
import { Tray } from '#native/shell/tray/tray.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { MenuBarSnapshot } from '#shared/windows/menu-bar-snapshot.ts'
import { hearMainWindow } from '../../core/channels/page-calls.ts'
import { detach } from '../../core/detach.ts'
import { logger } from '../../core/log/logger.ts'
import { showMainWindow } from '../../core/main-window/main-window.ts'
import { preferencesService } from '../../core/preferences/preferences-service.ts'
import { checkForUpdates, openSettings, startTranscription } from '../menus/menu-actions.ts'
import { tellMainPage } from '../tell-main-page.ts'
import { buildMenuBarStatusTitle } from './event-texts.ts'
import { selectUpcomingMenuEvents } from './menu-bar-model.ts'
import { buildMenuBarTemplate, type MenuBarActions } from './menu-bar-template.ts'
import { parseMenuBarSnapshot } from './parse-snapshot.ts'
import { loadMenuBarIcon } from './tray-icons.ts'

const REFRESH_INTERVAL_MS = 30_000
const EMPTY_SNAPSHOT: MenuBarSnapshot = { events: [], canStartTranscription: false }

const log = logger.child({ service: 'MenuBarService' })

const actions: MenuBarActions = {
  openKiroa: () => detach(showMainWindow(), 'show the main window'),
  openEvent: ({ meetingId }) => detach(tellMainPage(IPC_CHANNELS.MENU_BAR_OPEN_EVENT, { meetingId }), 'open the event'),
  openSettings,
  startTranscription,
  checkForUpdates,
  quit: () => app.quit()
}

/** The app's place in the macOS menu bar or the notification area. It shows what the main window's page says of the calendar. */
export class MenuBarService {
  #tray: Tray | undefined
  /** Keeps "in 5m" true; it runs from `init` to `cleanup`. */
  #refreshInterval: NodeJS.Timeout | undefined
  #snapshot = EMPTY_SNAPSHOT

  get tray(): Tray | undefined {
    return this.#tray
  }

  init(): void {
    if (this.#refreshInterval) return
    this.#refreshInterval = setInterval(() => this.refresh(), REFRESH_INTERVAL_MS)
    this.setVisible(preferencesService.getNotificationPreferences().menuBarVisible)
    log.info('Menu bar initialized')
  }

  /** Only macOS leaves the choice: elsewhere the tray is the way back to a closed window. */
  setVisible(isVisible: boolean): void {
    if (!this.#refreshInterval) return
    if (isVisible || hostPlatform() !== 'darwin') return this.#createTray()
    this.#destroyTray()
    log.info('Menu bar hidden')
  }

  update(snapshot: MenuBarSnapshot): void {
    this.#snapshot = snapshot
    this.refresh()
  }

  clear(): void {
    this.update(EMPTY_SNAPSHOT)
  }

  refresh(): void {
    // This has Node look again where the computer is: it would keep the time zone of its start, also for the notices' times.
    if (process.env.TZ === undefined) delete process.env.TZ
    if (!this.#tray) return
    const now = Date.now()
    // An all-day event would hold the title all day, and the next meeting would never show there.
    const nextMeeting = selectUpcomingMenuEvents(this.#snapshot.events, now).find(({ isAllDay }) => !isAllDay)
    const status = buildMenuBarStatusTitle(nextMeeting, now)
    const isMac = hostPlatform() === 'darwin'
    this.#tray.setContent({
      title: isMac && status ? ` ${status}` : '',
      toolTip: status && !isMac ? `${app.name} · ${status}` : status || app.name,
      menu: buildMenuBarTemplate(this.#snapshot, now, actions)
    })
  }

  cleanup(): void {
    clearInterval(this.#refreshInterval)
    this.#refreshInterval = undefined
    this.#destroyTray()
  }

  #createTray(): void {
    if (this.#tray) return
    try {
      this.#tray = new Tray(loadMenuBarIcon())
    } catch (error) {
      // The services that start after this one matter more.
      return log.error('Failed to load the tray icon:', error)
    }
    if (hostPlatform() !== 'darwin') this.#tray.on('click', actions.openKiroa)
    this.refresh()
    log.info('Menu bar shown')
  }

  #destroyTray(): void {
    this.#tray?.destroy()
    this.#tray = undefined
  }
}

export const menuBarService = new MenuBarService()

export function registerMenuBarHandlers(): void {
  hearMainWindow(IPC_CHANNELS.MENU_BAR_UPDATE, (payload) => {
    const snapshot = parseMenuBarSnapshot(payload)
    if (snapshot) menuBarService.update(snapshot)
    else log.warn('Rejected invalid menu-bar snapshot')
  })
}
