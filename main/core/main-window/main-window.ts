import { hostPlatform } from '#native/host/host-platform.ts'
import type { CancelableEvent } from '#native/shell/app.ts'
import { AppWindow } from '#native/shell/app-window.ts'
import { Tray } from '#native/shell/tray/tray.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { sendToPage } from '../channels/send-to-page.ts'
import { mainWindowBridge } from '../channels/window-bridges.ts'
import { isShuttingDown } from '../lifecycle/shutdown.ts'
import { markStartup } from '../lifecycle/startup-timing.ts'
import { logger } from '../log/logger.ts'
import { applyAppIcon } from '../preferences/appearance.ts'
import { whenChangesAnswered } from '../shell/api-fetch.ts'
import { withinLimit } from '../within-limit.ts'
import { getMainWindow, setCurrentMainWindow } from './current-main-window.ts'
import { developmentPage, isServed } from './development-page.ts'
import { pageAddress } from './page-files.ts'
import { explainWindowFailure } from './window-failure.ts'
import { routeWindowOpenToDefaultBrowser } from './window-open.ts'

const WINDOW_BACKGROUND_COLORS = { dark: '#171717', light: '#fafafa' }

const PAGE_SAVE_LIMIT_MS = 2000
const RELOAD_LIMIT = 3
const RELOAD_PERIOD_MS = 60_000

type WindowInitializer = (window: AppWindow) => void

let initializeWindow: WindowInitializer = () => {}
let announceFirst: () => void
const firstWindow = new Promise<void>((resolve) => (announceFirst = resolve))

/** Opens the first main window. Whoever wanted one earlier gets this one. */
export function openFirstWindow(): AppWindow {
  const window = createWindow()
  announceFirst()
  return window
}

/** Tells who has to know every main window that takes the place of an earlier one. */
export function setWindowInitializer(initialize: WindowInitializer): void {
  initializeWindow = initialize
}

function createAndInitializeWindow(): AppWindow {
  const window = createWindow()
  initializeWindow(window)
  logger.info('Main window recreated')
  return window
}

/** The live main window, made anew when it is gone. */
export async function ensureMainWindow(): Promise<AppWindow> {
  await firstWindow
  return getMainWindow() ?? createAndInitializeWindow()
}

/** Brings the main window before the user, wherever it was. */
export async function showMainWindow(): Promise<void> {
  const window = await ensureMainWindow()
  if (!window.page.isAlive && !window.page.isLoading) await loadMainPage(window)
  if (await window.isMinimized()) window.restore()
  window.show()
  window.focus()
}

/** Before the app quits, which leaves the page without a word. */
export async function letMainPageSave(): Promise<void> {
  const page = getMainWindow()?.page
  if (page) await withinLimit(PAGE_SAVE_LIMIT_MS, page.prepareToLeave().then(whenChangesAnswered))
}

function createWindow(): AppWindow {
  const window = new AppWindow({
    // As the page calls itself.
    title: 'Kiroa Desktop',
    width: 1200,
    height: 800,
    minWidth: 820,
    minHeight: 520,
    backgroundColors: WINDOW_BACKGROUND_COLORS,
    bridge: mainWindowBridge
  })
  setCurrentMainWindow(window)
  window.once('ready-to-show', () => {
    markStartup('first_window_shown')
    applyAppIcon()
  })
  window.on('close', (event) => hideInstead(window, event))
  window.on('closed', () => {
    if (getMainWindow() === window) setCurrentMainWindow(undefined)
  })
  window.on('enter-full-screen', () => sendToPage(window, IPC_CHANNELS.WINDOW_FULLSCREEN_CHANGED, true))
  window.on('leave-full-screen', () => sendToPage(window, IPC_CHANNELS.WINDOW_FULLSCREEN_CHANGED, false))
  routeWindowOpenToDefaultBrowser(window.page)
  bringPageBack(window)
  loadMainPage(window).catch((error: unknown) => {
    // Whoever quits while the page is loading knows why it does not come.
    if (!isShuttingDown()) explainWindowFailure(error)
  })
  return window
}

/** The page goes on saving what is said, so a closed window is only out of sight. Something has to be left that brings it back. */
function hideInstead(window: AppWindow, event: CancelableEvent): void {
  if (isShuttingDown()) return
  event.preventDefault()
  if (hostPlatform() === 'darwin' || Tray.isShown) window.hide()
  else window.minimize()
}

async function loadMainPage(window: AppWindow): Promise<void> {
  const developed = developmentPage()
  await window.page.load(developed && (await isServed(developed)) ? developed : pageAddress('app'))
}

/** A page whose process ended is loaded again, but not for ever: one that always fails would keep the machine busy. */
function bringPageBack(window: AppWindow): void {
  let reloads: number[] = []
  window.page.on('process-gone', () => {
    if (isShuttingDown() || window.isDestroyed) return
    const now = Date.now()
    reloads = [...reloads.filter((time) => now - time < RELOAD_PERIOD_MS), now]
    if (reloads.length > RELOAD_LIMIT) {
      logger.error('The main window page keeps ending; it stays closed until the app is opened again')
      return
    }
    logger.warn('The main window page ended unexpectedly and is loaded again')
    loadMainPage(window).catch((error: unknown) => logger.error('The main window page could not be loaded again:', error))
  })
}
